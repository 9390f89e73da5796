/*
 * Runs passwordRemover against one password in many quotings, whole and cut short, then against
 * text that merely resembles the passwords. Both tests compare the entire result, so the words
 * around a password must survive as well.
 */
import { expect, it } from 'vitest';
import { passwordRemover } from './passwords';

/**
 * Its "+" and "%41" look quoted already, so the remover has to unquote the password like the text:
 * 19 signs become 17.
 */
const PASSWORD = 'Rose & "Dörn"\\+/%41';
const inHtml = PASSWORD.replace(/&/g, '&amp;').replace(/"/g, '&quot;');
const inForm = new URLSearchParams({ '': PASSWORD }).toString().slice(1);

it.each([
  ['as it is', PASSWORD],
  ['in JSON', JSON.stringify(PASSWORD).slice(1, -1)],
  ['in JSON within JSON', JSON.stringify(JSON.stringify(PASSWORD)).slice(3, -3)],
  ['in JSON for a page', JSON.stringify(PASSWORD).slice(1, -1).replace(/&/g, '\\u0026').replace(/ö/g, '\\u00F6')],
  ['with its accents apart', PASSWORD.normalize('NFD')],
  ['in an address, with its accents apart', encodeURIComponent(PASSWORD.normalize('NFD'))],
  ['in HTML', inHtml],
  ['in HTML by numbers', PASSWORD.replace(/[^\w ]/g, (sign) => `&#${sign.charCodeAt(0)};`)],
  ['in HTML by hexadecimal numbers', PASSWORD.replace(/\W/g, (sign) => `&#x${sign.charCodeAt(0).toString(16)};`)],
  ['in HTML by names', inHtml.replace('ö', '&ouml;')],
  ['in HTML within HTML', inHtml.replace(/&/g, '&amp;')],
  ['in an address', encodeURIComponent(PASSWORD)],
  ['in an address, in small letters', encodeURIComponent(PASSWORD).replace(/%../g, (byte) => byte.toLowerCase())],
  ['in an address within another', encodeURIComponent(encodeURIComponent(PASSWORD))],
  ['in a form', inForm],
])('removes a password that is quoted %s', (_, quoted) => {
  const clean = passwordRemover(new Set([PASSWORD, 'other']), '(password)');
  expect(clean(`${quoted} was refused: "${quoted}".`)).toBe('(password) was refused: "(password)".');
  // Wherever a text was cut off, no more than half of the password may stay.
  for (let length = quoted.length; length > quoted.length * 0.8; length--) {
    // The cut may split a quoted sign, such as "&quot;" into "&qu"; that remainder has to go along
    // with the password.
    const cut = quoted.slice(0, length);
    expect(clean(`refused: ${cut}…`)).toBe('refused: (password)…');
    expect(clean(`"${cut}..." is weak, ${cut}… too`)).toBe('"(password)..." is weak, (password)… too');
  }
});

it('leaves alone what only resembles a password', () => {
  // The one-letter password is replaced only as a whole word and in its own case, so the opening
  // "A" stays.
  const clean = passwordRemover(new Set(['a', 'Rose&Dorn', '$&']), '(password)');
  // Here "&lt;" unquotes to "<", which keeps "Rose&lt;Dorn" apart from "Rose&Dorn".
  const text = 'A rose, a Dorn & Rose&lt;Dorn; Rose Dorn cost $ 5 & more: 100%';
  expect(clean(text)).toBe('A rose, (password) Dorn & Rose&lt;Dorn; Rose Dorn cost $ 5 & more: 100%');
});
