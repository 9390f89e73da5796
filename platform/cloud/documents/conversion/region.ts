/** Names the region whose dates and amounts the person writes, for the processes of the requests. */
export const REGION = 'ORVEND_REGION';

/** "de-DE"; undefined where the system has no region, as in containers. */
export function regionOf({ LC_ALL, LC_NUMERIC, LANG }: NodeJS.ProcessEnv): string | undefined {
  const [, language, country] = /^([a-z]{2,3})_([A-Z]{2})\b/.exec(LC_ALL || LC_NUMERIC || LANG || '') ?? [];
  return language && `${language}-${country}`;
}
