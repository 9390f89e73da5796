import type { Call } from './draft';
import { nameAfter } from './reading/names';

/** What people want of the workflow rather than of their documents, and how they say it. */
export const COMMANDS = {
  run: `
    ^run|start$; run|start workflow; run|start now; ^do it$; ^lets|ok go$; ^go ahead|now$; go for it; ^try|test$;
    ^continue$; kick off`,
  save: '^save$; save * as @|#|""; save workflow|changes; save it$; keep workflow',
  name: `
    name|rename it|this|workflow; ^name|rename to; ^name :|be; ^name ""; workflow name|title; workflow * name;
    add name; change name`,
  describe: 'description is|be|to|:; change|add|describe * description',
  explain: `
    explain; what does|do do$; what does|do workflow|it|this do; what is this$; what will|would happen; what happens;
    walk me through; how * work; what|how * steps; read * steps|workflow; list * steps; so far`,
  'explain-failure': `
    why; what * wrong; go|went|going wrong; fail; not work; not go through; what happened; log; status|progress;
    missing results; what|how about .pdf;
    which|what|did|does|is|has * work|ok|okay|fine|through|finish|success|succeed|done|ready|skip; how did * go|work;
    how many * work|fail|done|finish; nothing happen; not start|happen`,
  'list-files': `
    how many document; is there document; which|what document; list|count document; what|whats * folder;
    read * document * folder; read my document`,
  'results-folder': `
    result * folder; keep|save * in|to|into @; save|add|keep|move * folder; make|want folder; folder * result;
    create * folder; new folder; folder name`,
  'start-new': `
    new workflow; create|want * workflow; ^make workflow; start over|fresh|anew; start-again; skip all|everything$;
    skip what|all|everything said; from scratch`,
  clear: 'remove all|every|both step; ^remove everything$; clear|empty workflow|steps|everything|all',
  automatic: `
    automatic|automatically|schedule;
    every day|night|morning|week|month|hour|monday|tuesday|wednesday|thursday|friday;
    new document arrive|come|land|added|show|drop; run * every; always|whenever; every|each time; from now; by itself`,
  privacy: `
    upload|send|leave|go|stay|store|share * somewhere|cloud|internet|web|server|computer|online|private;
    upload|private|confidential|safe$; store|keep|save|sell|share document|data; upload * document;
    who * read document; who * read; offline; which|what step * cloud|internet|computer;
    where * document go|run|process; without internet|cloud`,
  originals: `
    happen|change * original; overwrite * original|document; original * safe|stay|keep|change|gone|lost|disappear;
    keep|leave * original; make copy|backup; backup`,
  'choose-results-folder': 'change * result * folder; result * desktop|downloads',
  'where-results': 'where * document|result; where document|result|they|them; cannot search result',
  'documents-folder': `
    use|take|open|read|change * folder; make|take * from|of * folder; source|input|other|different folder;
    document are|is|lie in folder; ^folder; ^desktop|downloads`,
  undo: 'undo; revert; take back; go back; ^remove$; ^take out|off|away$; back to before; change mind$',
  'put-back': 'add|bring|want|make|take back$; add|bring|want|make|take back in; restore; redo',
  help: `
    ^help$; what can you do; how do you work; how does this work; who are you; what are you; help me$; ^want help`,
  greet: '^hi$; ^hello$; ^hey$; ^good morning|afternoon|evening|day$',
  thank: '^thanks|thank|thx|cheers; ^great|perfect|cool|ok|okay$',
  'never-mind': 'never mind; ^nothing$; ^cancel|stop$; ^forget it$; ^no$; not now; ^not run|start; ^not anything',
} as const;

export type Command = keyof typeof COMMANDS;

const TOOLS: Readonly<Partial<Record<Command, Call>>> = {
  run: { name: 'run_workflow', input: {} },
  save: { name: 'save_workflow', input: {} },
  explain: { name: 'explain_workflow', input: {} },
  'explain-failure': { name: 'get_run_log', input: { maxEvents: 200 } },
  'list-files': { name: 'list_source_files', input: {} },
};

const NAMED =
  /\b(?:re)?name(?: (?:it|this|the workflow))?\b|\bcall (?:this thing|it|this|the workflow)\b|\b(?:called|named)\b/i;
const DESCRIBED = /\bdescri(?:be|ption)(?: (?:it|this|the workflow))?\b/i;

/** The tool that carries a command out, with what the request says for it. */
export function callFor(command: Command, text: string): Call | undefined {
  switch (command) {
    case 'results-folder': {
      const name =
        nameAfter(text, /\b(?:called|named)\b/i) ??
        nameAfter(text, /\bfolder\b/i) ??
        (/\bfolder\b/i.test(text) ? undefined : nameAfter(text, /\bin(?:to)?\b/i));
      return { name: 'create_results_folder', input: name === undefined ? {} : { name } };
    }
    case 'name':
    case 'describe': {
      const value = nameAfter(text, command === 'name' ? NAMED : DESCRIBED);
      const input = { [command === 'name' ? 'name' : 'description']: value };
      return value === undefined ? undefined : { name: 'set_workflow_meta', input };
    }
    default:
      return TOOLS[command];
  }
}

const REPLIES: Readonly<Partial<Record<Command, string>>> = {
  undo: 'I find no change of mine to take back. Tell me which step should go.',
  'put-back': 'Tell me which step you want back.',
  help: 'Tell me what should happen to your documents, for example “make my scans searchable and merge them”, and I build the workflow.',
  greet: 'What should happen to your documents?',
  thank: 'You’re welcome.',
  privacy:
    'Steps that this computer can do run here; the others run in the Ostrel cloud, which gets the documents for them. “Local only” under Settings keeps all of them here.',
  originals: 'Your documents stay as they are: results are saved as new ones.',
  automatic:
    'Only you can switch that, below the steps: with “Automatic” it runs whenever new documents arrive, with “Manual” when you press “Run workflow”.',
  'choose-results-folder': 'Choose it below the steps, then say “run it”.',
  'where-results': 'Results are saved in the folder below the steps. The button beside it opens it.',
  'documents-folder': 'Choose the folder with your documents above the steps.',
  'never-mind': 'All right, nothing has changed.',
  name: 'What should the workflow be called?',
};

/** Whether a command needs no answer when it stands beside a wish. */
export const isCourtesy = (command: Command): boolean => ['greet', 'thank', 'help'].includes(command);

/** The answer to what no tool does. */
export const replyTo = (command: Command): string[] => [REPLIES[command] ?? []].flat();
