/*
 * Pins the texts of the formatters with tables of cases, many at the edge between two units or two
 * days. The date formatters get a fixed `now`, built from local parts like the timestamps, so the
 * results don't depend on when or in which time zone the tests run.
 */
import { formatDuration, formatFileSize, formatRelativeTime, formatRunDate } from './formats';

/**
 * Wednesday 17 June 2026, 15:00; months count from 0.
 */
const now = new Date(2026, 5, 17, 15, 0);
const iso = (...local: [number, number, number, number, number, number?]) => new Date(...local).toISOString();

// 1_048_575 is one byte short of a megabyte and stays in KB, where it rounds up to 1024.
it.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1 KB'],
  [1536, '2 KB'],
  [1_048_575, '1024 KB'],
  [1_048_576, '1.0 MB'],
  [10 * 1_048_576, '10.0 MB'],
  [3 * 1_073_741_824, '3072.0 MB'],
])('formatFileSize(%i) is "%s"', (bytes, text) => {
  expect(formatFileSize(bytes)).toBe(text);
});

it.each([
  [0, '0ms'],
  [999, '999ms'],
  [1500, '1s'],
  [59_999, '59s'],
  [60_000, '1m 0s'],
  [195_000, '3m 15s'],
  [3_660_000, '61m 0s'],
])('formatDuration(%i) is "%s"', (milliseconds, text) => {
  expect(formatDuration(milliseconds)).toBe(text);
});

// The columns are the case, the timestamp, the run date and the relative time. Last night's 23:10
// is less than 16 hours ago, yet counts as yesterday.
it.each([
  ['30 seconds ago', iso(2026, 5, 17, 14, 59, 30), 'Just now', 'just now'],
  ['in the future', iso(2026, 5, 18, 9, 0), 'Just now', 'just now'],
  ['10 minutes ago', iso(2026, 5, 17, 14, 50), 'Today, 14:50', '10 min ago'],
  ['this morning', iso(2026, 5, 17, 9, 5), 'Today, 09:05', '5 h ago'],
  ['last night', iso(2026, 5, 16, 23, 10), 'Yesterday, 23:10', 'yesterday'],
  ['on Monday', iso(2026, 5, 15, 9, 0), 'Mon 15 Jun, 09:00', 'Mon'],
  ['a week ago', iso(2026, 5, 10, 9, 0), 'Wed 10 Jun, 09:00', '10 Jun'],
  ['last year', iso(2025, 10, 3, 10, 2), 'Mon 3 Nov 2025, 10:02', '3 Nov 2025'],
  ['never', null, '', ''],
  ['an empty text', '', '', ''],
  ['no date', 'nope', '', ''],
])('a moment %s', (_when, timestamp, runDate, relativeTime) => {
  expect(formatRunDate(timestamp, now)).toBe(runDate);
  expect(formatRelativeTime(timestamp, now)).toBe(relativeTime);
});
