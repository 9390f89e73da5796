import { isFirst } from './step-edits';
import type { StepIntent } from './wish';

interface Neighbour {
  readonly id: string;
  readonly side: 'before' | 'after';
}

export interface Placed {
  readonly intent: StepIntent;
  /** A step that stands already, which this one shall stand next to. */
  readonly beside?: Neighbour | undefined;
}

/**
 * The steps in the order in which they shall run: that of the words, but for "merge after compressing", "before merging,
 * compress" and "but merge first".
 */
export function arrange(intents: readonly StepIntent[], stands: (id: string) => boolean): Placed[] {
  const placed: Placed[] = [];
  /** What "before merging, …" has said about the wish that follows. */
  let ahead: Neighbour | undefined;
  for (const [index, intent] of intents.entries()) {
    const { joint, opensSentence } = intent.clause;
    const { id } = intent.row;
    const last = placed.at(-1);
    // "Compress, but before that merge."
    if (joint === 'before' && last && /^(?:that|this)$/i.test(intent.clause.words[0]?.text ?? '')) {
      placed.splice(-1, 0, { intent });
      continue;
    }
    if (joint === 'before' || joint === 'after') {
      const neighbour = { id, side: joint };
      if (opensSentence && intents[index + 1]) {
        ahead = neighbour;
        if (!stands(id)) placed.push({ intent });
      } else if (last && stands(id)) placed.splice(-1, 1, { ...last, beside: neighbour });
      else if (last && joint === 'after') placed.splice(-1, 0, { intent });
      else placed.push({ intent });
      continue;
    }
    const place = { intent, beside: ahead && stands(ahead.id) ? ahead : undefined };
    if (ahead?.side === 'before' && !place.beside) placed.splice(-1, 0, place);
    else if (isFirst(intent.text)) placed.unshift(place);
    else placed.push(place);
    ahead = undefined;
  }
  return placed;
}
