export { HistoryPageComponent } from './history-page.component';
export { RunDetailComponent } from './run-detail.component';
