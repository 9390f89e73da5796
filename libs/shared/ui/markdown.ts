// Apart from the other pieces, or every window would load the Markdown libraries when it opens.
export { MarkdownViewComponent } from './markdown-view.component';
