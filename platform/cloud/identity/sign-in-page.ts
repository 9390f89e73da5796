/*
 * Reads the posted sign-in fields and builds the HTML of the form and of error messages as
 * strings. The person and the problem that readSignInForm returns fit the parameters of
 * signInPage, so a refused entry can be shown again with what was typed. Both page builders hand
 * their markup to page, which adds the shell, style and logo. page escapes the title but inserts
 * the content as it stands, so a builder has to escape each value it puts into markup.
 */
import { text } from 'node:stream/consumers';
import type { IncomingMessage } from 'node:http';
import type { Person } from '../control/cloud-control';

export interface SignInForm {
  person: Person;
  /**
   * Can be true together with a problem: Cancel skips the browser's own checks, so it may send
   * empty fields. Look at this one first.
   */
  cancelled: boolean;
  /** What is wrong with the fields, in a sentence for the person. */
  problem?: string;
}

/**
 * Uses up the request's body, so nothing else can read it afterwards.
 */
export async function readSignInForm(request: IncomingMessage): Promise<SignInForm> {
  const fields = new URLSearchParams(await text(request));
  // A missing field and one of blanks alone both become an empty text, so the checks below need a
  // single test.
  const person = { name: fields.get('name')?.trim() ?? '', email: fields.get('email')?.trim() ?? '' };
  const form = { person, cancelled: fields.get('action') === 'cancel' };
  if (!person.name) return { ...form, problem: 'Please enter your name.' };
  if (!/^\S+@\S+$/.test(person.email))
    return { ...form, problem: 'Please enter an e-mail address, such as ada@example.com.' };
  return form;
}

export function signInPage(person: Person, problem?: string): string {
  // The three conditions exclude each other, so one control gets the focus: the name if it is
  // empty, else the address if that is empty, else the button.
  const focus = (isHere: boolean): string => (isHere ? ' autofocus' : '');
  const complaint = problem ? `<p class="problem" role="alert">${escapeHtml(problem)}</p>` : '';
  return page(
    'Sign in',
    `<h1>Sign in</h1>
    <p>to continue to Ostrel Orvend</p>
    ${complaint}
    <form method="post">
      <label for="name">Name</label>
      <input id="name" name="name" autocomplete="name" required maxlength="200"
        value="${escapeHtml(person.name)}"${focus(!person.name)}>
      <label for="email">E-mail address</label>
      <input id="email" name="email" type="email" autocomplete="email" required maxlength="200"
        value="${escapeHtml(person.email)}"${focus(Boolean(person.name) && !person.email)}>
      <button name="action" value="sign-in"${focus(Boolean(person.name && person.email))}>Sign in</button>
      <button class="quiet" name="action" value="cancel" formnovalidate>Cancel</button>
    </form>
    <footer>This sign-in runs on your own computer. Any name and address will do.</footer>`,
  );
}

/**
 * Takes plain text. The title is escaped here for the heading and in page for the title element,
 * so escaping it beforehand would show the character codes to the reader.
 */
export function errorPage(title: string, detail: string): string {
  return page(title, `<h1>${escapeHtml(title)}</h1><p>${escapeHtml(detail)}</p>`);
}

function page(title: string, content: string): string {
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="light dark">
<title>${escapeHtml(title)} – Ostrel</title>
<style>${STYLE}</style>
</head>
<body>
<main>
${LOGO}
${content}
</main>
</body>
</html>
`;
}

/**
 * Turns "<" into "&#60;", for example. Quotes are included because values also stand inside quoted
 * attributes.
 */
function escapeHtml(value: string): string {
  return value.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

/**
 * The second outline lies within the first, and the even-odd rule makes it a hole.
 */
const LOGO = `<svg width="32" height="44" viewBox="0 0 24 33" aria-hidden="true">
  <path fill="#e4502a" fill-rule="evenodd"
    d="M0 9a9 9 0 0 1 9-9h15v24a9 9 0 0 1-9 9H0Zm7 3v13h6a4 4 0 0 0 4-4V8h-6a4 4 0 0 0-4 4Z"/>
</svg>`;

/**
 * Dark mode redefines the variables alone, so a new colour needs a value in both blocks.
 */
const STYLE = `
:root {
  --page: #f7f9f9; --card: #fff; --text: #16201f; --muted: #4d5a5c; --line: #838f92;
  --accent: #0b5c6b; --accent-hover: #094c59; --on-accent: #fff; --problem: #c02f38;
}
@media (prefers-color-scheme: dark) {
  :root {
    --page: #101617; --card: #1a2223; --text: #eaf0f0; --muted: #a9b6b8; --line: #748184;
    --accent: #7fd0df; --accent-hover: #a0dde8; --on-accent: #04262d; --problem: #ffb4ab;
  }
}
* { box-sizing: border-box; }
body {
  margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 24px;
  background: var(--page); color: var(--text); font: 16px/1.5 system-ui, sans-serif;
}
main {
  width: 100%; max-width: 400px; padding: 40px; background: var(--card); border-radius: 10px;
  box-shadow: 0 1px 2px rgb(0 0 0 / 8%), 0 12px 32px rgb(0 0 0 / 8%);
}
svg { display: block; margin-bottom: 24px; }
h1 { margin: 0; font-size: 26px; line-height: 1.25; font-weight: 600; letter-spacing: -0.01em; }
p { margin: 4px 0 0; color: var(--muted); }
.problem { margin-top: 16px; color: var(--problem); }
form { margin-top: 24px; }
label { display: block; margin: 16px 0 6px; font-size: 14px; font-weight: 500; }
input {
  width: 100%; padding: 10px 12px; font: inherit; color: inherit; background: transparent;
  border: 1px solid var(--line); border-radius: 6px;
}
input:focus-visible, button:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
button {
  width: 100%; margin-top: 24px; padding: 11px 16px; font: inherit; font-weight: 600; cursor: pointer;
  color: var(--on-accent); background: var(--accent); border: 0; border-radius: 6px;
}
button:hover { background: var(--accent-hover); }
button.quiet { margin-top: 8px; color: var(--muted); background: none; font-weight: 500; }
button.quiet:hover { color: var(--text); background: none; }
footer { margin-top: 24px; font-size: 13px; color: var(--muted); }
`;
