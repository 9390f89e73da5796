/** `import art from '….svg' with { loader: 'text' }` inlines the file, so that only the icons in use are shipped. */
declare module '*.svg' {
  const text: string;
  export default text;
}
