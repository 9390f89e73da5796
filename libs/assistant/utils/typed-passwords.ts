import type { AssistantConversation } from './conversation';

// These rules look for passwords in free text. In doubt a word counts as one, since storing a password is worse.

const PASSWORD =
  /pass(?:word|wort|code|phrase|wd)|kennwort|(?<!\p{L})(?:pwd?|pin|code|clave)(?!\p{L})|mot de passe|contraseña|senha|hasł|wachtwoord|парол|密码|密碼|パスワード|비밀번호/iu;
const LOCK = /lock|protect|crypt|secur|schütz|sperr|schlüssel|proteg|chiffr/iu;

/** Words that can stand between "password" and the password. After the sure ones, any word counts as the password. */
const SURE_LINKS = 'is be as = : - ist sei lautet est es é'.split(' ');
const LINKS = [...SURE_LINKS, ...'should shall must to the it its them of with use using soll mit auf'.split(' ')];
const NO_PASSWORD = new Set(
  `a an the on in to for from and or so that them it this these those all please not also too yes no yep nope ok okay sure
  none both thanks stop run undo save skip continue never needed required necessary last same usual always wrong different
  missing known unknown gone lost forgotten there secret correct right protected ja nein danke oui non`.split(/\s+/),
);

/** Chinese, Japanese and Korean put no blank around a word in Latin letters. */
const BETWEEN_WORDS =
  /\s+|(?<=[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}「」：])(?=[\x21-\x7E])|(?<=[\x21-\x7E])(?=[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}「」：])/u;
const QUOTED = /["“”„«]([^"“”„«»\n]{1,100})["“”»]|(?<!\p{L})['‘‚]([^'‘’‚\n]{1,100})['’‘](?!\p{L})/gu;
/** Words that look like passwords but are sizes, dates, formats, files or addresses. */
const ORDINARY =
  /^(?:[\d.,:/%-]+|\d+\p{L}{1,5}|[a-z]\d|pdf\/?\w*-?\d?\w?|\S+@\S+\.\p{L}+|https?:\S+|\S+\.(?:pdf|docx?|xlsx?|pptx?|png|jpe?g|tiff?|txt|csv|html?|json))$/iu;

/** The passwords that the person has probably typed. A plain word is found only if the text calls it a password. */
export function typedPasswords({ messages }: Pick<AssistantConversation, 'messages'>): Set<string> {
  const found = new Set<string>();
  let answered = '';
  for (const { role, parts } of messages) {
    const text = parts.flatMap((part) => (part.type === 'text' ? part.text : [])).join('\n');
    if (role === 'user') passwordsIn(text, asksForPassword(answered)).forEach((password) => found.add(password));
    else if (text) answered = text;
  }
  return found;
}

const asksForPassword = (text: string): boolean =>
  text.split(/(?<=[.!?？\n])/).some((sentence) => /[?？]\s*$/.test(sentence) && PASSWORD.test(sentence));

function passwordsIn(text: string, isAnswer: boolean): string[] {
  const words = text.split(BETWEEN_WORDS).map(bare).filter(Boolean);
  const secrets = words.filter(looksSecret);
  if (!isAnswer && !PASSWORD.test(text)) return LOCK.test(text) || words.length === 1 ? secrets : [];
  const quoted = [...text.matchAll(QUOTED)].map(([, double, single]) => double ?? single ?? '');
  const named = words.flatMap((word, index) => (PASSWORD.test(word) ? namedAt(words, index) : []));
  const only = isAnswer && words.length === 1 ? words : [];
  return [...secrets, ...quoted, ...[...named, ...only].filter((word) => !NO_PASSWORD.has(word.toLowerCase()))];
}

/** Finds the password in "The password is tulip", "password: tulip" and "use tulip as the password". */
function namedAt(words: readonly string[], index: number): string[] {
  const isLink = (word = ''): boolean => LINKS.includes(word.toLowerCase());
  const isSure = (word = ''): boolean => SURE_LINKS.includes(word.toLowerCase());
  const inOne = /[:=](.+)$/.exec(words[index] ?? '')?.[1];
  if (inOne) return [inOne];
  const next = words.findIndex((word, at) => at > index && !isLink(word));
  const links = words.slice(index + 1, next === -1 ? undefined : next);
  const value = words[next] ?? '';
  const after =
    value && (/[:=]$/.test(words[index] ?? '') || links.some(isSure) || /^\d{4,}$/.test(value)) ? [value] : [];
  const as = words.findLastIndex((word, at) => at < index && /^(?:as|als|comme|como)$/i.test(word));
  const before = as > 0 && index - as <= 3 ? words.slice(as - 1, as) : [];
  return [...after, ...before];
}

const looksSecret = (word: string): boolean =>
  word.length >= 4 &&
  /\p{L}/u.test(word) &&
  (/\d/.test(word) || /[!@#$%&*_+=~^]/.test(word.slice(0, -1)) || /\p{Ll}\p{Lu}/u.test(word)) &&
  !ORDINARY.test(word);

/** The word without the punctuation around it. */
const bare = (word: string): string => word.replace(/^["“”„«'‘(]+|["“”»'’).,;?]+$/g, '');
