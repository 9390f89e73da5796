// Exported separately from the other components, so that windows load the Markdown libraries only when needed.
export { MarkdownViewComponent } from './markdown-view.component';
