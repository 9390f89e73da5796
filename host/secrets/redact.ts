import { homedir } from 'node:os';
import { errorMessage } from '../tools/error-message';
import { replaceUnquoted, unquoted } from './unquoted';

const REDACTED = '[REDACTED]';

export interface ErrorContextMeta {
  /** The category of the failure, such as "main:uncaughtException". */
  source: string;
  version: string;
  platform: string;
}

export interface StructuredErrorContext extends ErrorContextMeta {
  message: string;
  stack?: string;
}

/** The passwords in workflow steps. An error message may quote one, for example that of a service that received it. */
const passwords = new Set<string>();
/** Null until a text is redacted: building it takes a while, and hundreds of passwords come at once. */
let anyPassword: RegExp | null = null;
/** Shorter passwords aren't hidden, since they occur within ordinary words. */
const MIN_PASSWORD_LENGTH = 4;

/** Keeps a password out of everything that is logged or exported from now on. */
export function hidePassword(password: string): void {
  // It may itself look like something quoted.
  const plain = unquoted(password);
  if (password.length < MIN_PASSWORD_LENGTH || passwords.has(plain)) return;
  passwords.add(plain);
  anyPassword = null;
}

/** The text without the passwords that are known, however it quotes them. */
export function withoutPasswords(text: string): string {
  if (passwords.size === 0) return text;
  const pattern = (anyPassword ??= patternOf(passwords));
  // Line by line, since whole logs come here.
  return text.replace(/.+/g, (line) => replaceUnquoted(line, pattern, REDACTED));
}

function patternOf(texts: ReadonlySet<string>): RegExp {
  // Longer ones come first in the pattern, since one password may begin with another.
  const longestFirst = [...texts].sort((a, b) => b.length - a.length);
  return new RegExp(longestFirst.map((one) => one.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')).join('|'), 'g');
}

/** Removes secrets and the home folder from a text. All free text goes through here before it is logged or exported. */
export const redact = (text: string): string => scrubSecrets(redactHome(withoutPasswords(text)));

/** An error's message for the log, redacted since the file system's messages contain whole paths. */
export const redactedMessage = (error: unknown): string => redact(errorMessage(error));

export function redactHome(text: string): string {
  // The two backslashes before a server's name are read as one run.
  const home = homeFolder()?.replace(/^\\+/, '\\');
  return home ? text.replace(new RegExp(Array.from(home, anySpelling).join(''), 'gi'), '~') : text;
}

/** Matches one character of a path, as it is or encoded as in a `file:` address. */
function anySpelling(character: string): string {
  // JSON doubles a backslash each time a text is put into it. Looks back, so that a long run of them is tried only once.
  if (/[\\/]/.test(character)) return '(?:(?<!\\\\)\\\\+|/|%2F|%5C)';
  if (/\w/.test(character)) return character;
  const encoded = Buffer.from(character).toString('hex').replace(/../g, '%$&');
  return `(?:${character.replace(/[.*+?^${}()|[\]]/, '\\$&')}|${encoded})`;
}

const SECRET_NAMES = [
  'secret',
  'token',
  'passwd',
  '(?:user|owner)?password',
  'api[_-]?key',
  'client[_-]?secret',
  '(?:access|refresh|id)[_-]?token',
  'code[_-]?verifier',
].join('|');

/** A quote, which has backslashes before it when its JSON was put into another text. */
const QUOTE = `\\\\*["']`;

const RULES: [RegExp, string][] = [
  // User name and password in an address.
  [/\/\/[^/@\s]+@/g, `//${REDACTED}@`],
  [/Bearer\s+[\w.~+/-]+=*/gi, `Bearer ${REDACTED}`],
  // Keys of language-model providers.
  [/\bsk-[\w-]{6,}/g, REDACTED],
  // Signed web tokens.
  [/\beyJ[\w-]+\.[\w-]+\.[\w-]*/g, REDACTED],
  // A quoted value ends at its closing quote (or with the line, when it was cut), any other at a separator.
  [
    new RegExp(
      `(\\b(?:${SECRET_NAMES})\\b(?:${QUOTE})?\\s*[:=]\\s*)(?:(${QUOTE})(?:(?!(?<!\\\\)\\2).)+|(?!${QUOTE})[^"\\s,;}&]+)`,
      'gi',
    ),
    `$1$2${REDACTED}`,
  ],
  [/([?&](?:code|state|signature|x-amz-(?:signature|credential|security-token)|sig)=)[^&\s"]+/gi, `$1${REDACTED}`],
];

export function scrubSecrets(text: string): string {
  return RULES.reduce((scrubbed, [pattern, replacement]) => scrubbed.replace(pattern, replacement), text);
}

export function buildErrorContext(error: unknown, meta: ErrorContextMeta): StructuredErrorContext {
  const { source, version, platform } = meta;
  const context = { source, version, platform, message: redactedMessage(error) };
  return error instanceof Error && error.stack ? { ...context, stack: redact(error.stack) } : context;
}

function homeFolder(): string | null {
  try {
    const home = homedir();
    return home === '/' ? null : home; // some system accounts have no home folder of their own
  } catch {
    return null; // the user id may be unknown to the system
  }
}
