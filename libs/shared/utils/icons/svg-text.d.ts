/** `import art from '….svg' with { loader: 'text' }` inlines the drawing, so that only icons in use ship. */
declare module '*.svg' {
  const text: string;
  export default text;
}
