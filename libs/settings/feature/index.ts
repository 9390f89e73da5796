export { SettingsPageComponent } from './settings-page.component';
