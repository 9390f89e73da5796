import { readFile, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { hidePassword, withoutPasswords } from '../secrets/redact';
import { unquoted } from '../secrets/unquoted';
import { isSealed } from './letter-box';

/** A password, or what a service has said, which may quote one. The end of the text may have cut it off. */
const SECRET = /("(?:(\w*password\w*)|error|serviceSentence)"\s*:\s*")((?:[^"\\]|\\.)+)/gi;
/** The list of chats, up to its end or that of the text. */
const CHATS = /("assistantConversations"\s*:\s*\[)[^]*?(?=\n {2}\]|$)/;

/** Moves a damaged settings file away, for support. It is no longer sealed with the next save, so its secrets go. */
export async function setAside(file: string): Promise<void> {
  const kept = join(dirname(file), `settings.corrupt-${Date.now()}.json`);
  const text = await readFile(file, 'utf8');
  const rest = withoutSecrets(text);
  if (rest === text) return rename(file, kept);
  await writeFile(kept, rest, { flag: 'wx' });
  await rm(file);
}

/** Settings that nobody can parse, without what only a chat or a password says. What is sealed stays. */
export function withoutSecrets(settings: string): string {
  const rest = settings
    .replace(CHATS, (chats, start: string) => (chats.includes('"messages"') ? start : chats))
    .replace(SECRET, (member, start: string, isPassword: string | undefined, value: string) => {
      if (isSealed(value)) return member;
      if (isPassword) hidePassword(unquoted(value));
      return `${start}[REDACTED]`;
    });
  return withoutPasswords(rest);
}
