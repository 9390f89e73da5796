export { BuildPageComponent } from './build-page.component';
export { HomePageComponent } from './home-page.component';
export { WorkflowsPageComponent } from './workflows-page.component';
