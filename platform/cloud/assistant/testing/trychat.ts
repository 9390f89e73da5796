/*
 * Plays each chat in a Rehearsal of its own, so that a message meets the steps and unused picks
 * that the ones before it left, and prints what each led to.
 */
import { Rehearsal } from './rehearsal';
export async function look(chats: { before?: string; picks?: string[]; say: string[] }[]) {
  for (const { before, picks, say } of chats) {
    const r = new Rehearsal({ before, picks });
    console.log(`--- [${r.steps()}] ${JSON.stringify(picks ?? [])}`);
    for (const text of say) {
      const o = await r.say(text);
      console.log(
        `${text}\n    → ${o.steps}; ${o.calls.join('; ')}\n${o.said.replace(/^(?=.)/gm, '    | ').replace(/\n+/g, '\n')}`,
      );
    }
  }
}
