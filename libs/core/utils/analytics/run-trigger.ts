/** How a run was asked for; "watch" marks an automatic run. */
export type RunTrigger = 'toolbar' | 'keyboard' | 'run_again' | 'watch' | 'assistant';
