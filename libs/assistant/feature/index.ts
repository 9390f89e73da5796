export { AssistantPanelComponent } from './assistant-panel.component';
