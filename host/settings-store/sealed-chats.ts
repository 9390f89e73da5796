import * as z from 'zod';
import { readJson } from '../tools/read-json';
import { isSealed } from './letter-box';
import type { LetterBox, SealedList } from './letter-box';

/** What the file shows of a chat: whose it is, so that it can be deleted while nobody can open it. */
const sealedChat = z.object({ id: z.string(), workflowId: z.string(), sealed: z.string().refine(isSealed) });
type SealedChat = z.output<typeof sealedChat>;

const chat = z.looseObject({ id: z.string().catch(''), workflowId: z.string().catch('') });

/**
 * The assistant's chats: encrypted in the file, readable in memory. People type passwords there, and nobody can tell
 * which word is one. A chat that can't be encrypted yet keeps its former state in the file.
 */
export class SealedChats {
  /** Those that the key store hasn't opened yet. */
  #closed: readonly SealedChat[] = [];
  /** What was opened after the page had got its list; kept until the page has written it. */
  #late: readonly unknown[] = [];
  #pageHasList = false;
  /** The chats as they stand in the file, by their ids. */
  #inFile: ReadonlyMap<string, unknown> = new Map();
  readonly #sealed = new WeakMap<object, SealedChat>();

  constructor(private readonly box: Pick<LetterBox, 'put' | 'take'>) {}

  get someSealed(): boolean {
    return this.#closed.length > 0;
  }

  get pageLacksSome(): boolean {
    return this.someSealed || this.#late.length > 0;
  }

  get late(): readonly unknown[] {
    return this.#late;
  }

  /** Whether readable chats of an earlier version are still in the file. */
  get someClear(): boolean {
    return [...this.#inFile.values()].some((one) => !isClosed(one));
  }

  /** Takes the list from the file, and answers what is readable of it. */
  load(stored: unknown): unknown {
    this.#inFile = byId(listOf(stored));
    this.#closed = listOf(stored).filter(isClosed);
    return this.someSealed ? listOf(stored).filter((one) => !isClosed(one)) : stored;
  }

  /** Adds all chats that the key store can decrypt now. */
  open(list: unknown): unknown {
    const opened: object[] = [];
    this.#closed = this.#closed.filter((closed) => {
      const clear = readJson(this.box.take(closed.sealed) ?? '', chat);
      if (!clear) return true;
      opened.push(clear);
      this.#sealed.set(clear, closed);
      return false;
    });
    if (opened.length === 0) return list;
    if (this.#pageHasList) this.#late = [...this.#late, ...opened];
    return [...listOf(list), ...opened];
  }

  /** Called when the page gets the list: a chat that it lacks from then on was deleted by the person. */
  show(): void {
    this.#pageHasList = true;
  }

  /** Takes the page's list, and adds the chats that the page couldn't know. */
  receive(list: unknown): unknown {
    const known = byId(listOf(list));
    this.#late = this.#late.filter((one) => !known.has(idOf(one)));
    return this.#late.length > 0 ? [...listOf(list), ...this.#late] : list;
  }

  /** Also forgets those that the page doesn't have, and so can't delete. */
  withoutWorkflows(list: unknown, deleted: ReadonlySet<unknown>): unknown {
    const isLeft = (one: unknown): boolean => !deleted.has(chat.safeParse(one).data?.workflowId);
    const gone = this.#late.filter((one) => !isLeft(one));
    this.#closed = this.#closed.filter(isLeft);
    this.#late = this.#late.filter(isLeft);
    return gone.length > 0 ? listOf(list).filter((one) => !gone.includes(one)) : list;
  }

  seal(list: unknown): SealedList {
    let isBehind = false;
    const open = listOf(list).flatMap((one) => {
      const { data } = chat.safeParse(one);
      if (!data || typeof one !== 'object' || one === null) return [];
      const sealed = this.#sealedFormOf(one, data);
      if (sealed) return sealed;
      isBehind = true;
      return this.#inFile.get(data.id) ?? [];
    });
    const all = [...open, ...this.#closed];
    this.#inFile = byId(all);
    return { list: all, isBehind };
  }

  #sealedFormOf(clear: object, { id, workflowId }: z.output<typeof chat>): SealedChat | null {
    const known = this.#sealed.get(clear);
    if (known) return known;
    const sealed = this.box.put(JSON.stringify(clear));
    if (sealed === null) return null;
    const made = { id, workflowId, sealed };
    this.#sealed.set(clear, made);
    return made;
  }
}

const isClosed = (value: unknown): value is SealedChat => sealedChat.safeParse(value).success;
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const idOf = (value: unknown): string => chat.safeParse(value).data?.id ?? '';
const byId = (chats: readonly unknown[]): Map<string, unknown> => new Map(chats.map((one) => [idOf(one), one]));
