import type { Call } from './draft';

/** What people want of the workflow rather than of their documents, and how they say it. */
export const COMMANDS = {
  run: `
    ^run|start$; ^go$; run|start workflow|it|them|that|this|everything|now; ^do it$; ^lets|ok go$; ^go ahead|now$; go for it; try|test it|run|workflow; ^continue$;
    kick off; run * again; ^run * document; redo * with`,
  save: 'save * @called; ^save$; save workflow|changes; save it$; keep workflow',
  name: '@called; rename; change * name; workflow name',
  explain: `
    explain; what does|do do; what does|do workflow|it|this do; what is this$; what this|it do; what will|would happen; what happens;
    what|which * steps; what * you * done|change; need * step|steps; read|list|show * steps|workflow; everything * there; so far`,
  log: `
    why; what * wrong; go|went|going wrong; run|it stopped|stuck|hangs|crash; nothing * came|come|comes|there; fail; has|have|got fail; not|doesnt|didnt work; not go through; what happened; what happen * run|document; say|says * damaged|error|failed|broken|wrong; log; status|progress;
    missing results; @some missing; what|how about @file; be * running|finished|done|ready|through; how did * go|work; nothing happen; it|workflow|run|nothing not start; not happen;
    which|what|did|does * work|finish|succeed; which|what document not|cannot; did * go through; did * run; how many * work|fail|done|finish; how far|long`,
  'list-files':
    'how many document|picture; be there document; which|what|count document; ^list document; what * folder; read * document * folder',
  'results-folder': '@called folder; folder * @called; result * new folder; make|create|want * folder; new folder',
  'start-new':
    'new workflow; create|want * workflow; start over|fresh|anew|new|again; ^again from; from scratch|zero; start * from first; ^skip all',
  clear:
    'remove all|every|both step|steps; ^remove everything$; take|throw everything|all away|out; clear|empty workflow|steps|everything|all; remove workflow',
  undo: 'undo; restore; revert; take back; go back; back to before; change mind$',
  help: '^help$; how * i|we start|begin; what can * do; how do you work; how does this|it work; who are you; what are you; help me$',
  greet: '^hi$; ^hello$; ^hey$; ^good morning|afternoon|evening|day$',
  thank:
    'thanks; thank; thx; cheers; grazie; merci; danke; ^look good|great|fine|right|ok; ^great|perfect|cool|super|nice|wonderful|excellent',
  'never-mind': 'never mind; nvm; ^nothing$; ^cancel$; ^no$; not now; ^not anything; wrong window|chat; no wait$',
} as const;

export type Command = keyof typeof COMMANDS;

export const TOOLS: Readonly<Partial<Record<Command, Call>>> = {
  run: { name: 'run_workflow', input: {}, deed: 'run the workflow' },
  save: { name: 'save_workflow', input: {} },
  explain: { name: 'explain_workflow', input: {} },
  log: { name: 'get_run_log', input: { maxEvents: 200 } },
  'list-files': { name: 'list_source_files', input: {} },
};

export const REPLIES: Readonly<Partial<Record<Command, string>>> = {
  name: 'What should the workflow be called?',
  undo: 'I find no change of mine to take back. Tell me which step should go.',
  'start-new':
    'Tell me what should happen, beginning with “new workflow”: then this one stays as it is. To run this one once more, say “run it”.',
  help: 'Tell me what should happen to your documents, for example “make my scans searchable and merge them”, and I build the workflow.',
  greet: 'What should happen to your documents?',
  thank: 'You’re welcome.',
  'never-mind': 'All right, nothing has changed.',
};
