export { BuildPageComponent } from './builder/build-page.component';
export { HomePageComponent } from './home-page.component';
export { WorkflowsPageComponent } from './workflows/workflows-page.component';
