const BY_AGE =
  /\b(?:(?<young>newest|latest|most recent)|oldest|earliest)\b(?: \w+){0,3}? (?:(?<ahead>first|top|front|beginning|start)|last|bottom|end|back)\b/i;

/** "Newest first" and "oldest last" turn the order round, "newest last" doesn’t: no word alone tells that. */
export function orderIn(text: string): 'desc' | 'natural' | undefined {
  const groups = BY_AGE.exec(text)?.groups;
  return groups && (Boolean(groups['young']) === Boolean(groups['ahead']) ? 'desc' : 'natural');
}
