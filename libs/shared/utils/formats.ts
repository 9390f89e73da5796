/**
 * Turns byte counts, durations and timestamps into short English texts. Both date formatters go
 * through `parse`, whose null for an unusable timestamp becomes an empty text. They then look at
 * the elapsed time first and at the calendar days after that, in local time. `now` can be passed
 * in for a repeatable result.
 */
const KB = 1024;
const MB = 1024 * 1024;
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/**
 * Indexed by `getDay()`, where Sunday is 0, so the order matters.
 */
const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/**
 * The unit is chosen before rounding, and megabytes are the largest: three times 1024 MB reads
 * "3072.0 MB".
 */
export function formatFileSize(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${Math.round(bytes / KB)} KB`;
  return `${(Math.round((bytes / MB) * 10) / 10).toFixed(1)} MB`;
}

/**
 * Cuts off instead of rounding, so 1500 gives "1s". Minutes are never turned into hours: 3_660_000
 * is 3660 seconds and reads "61m 0s".
 */
export function formatDuration(milliseconds: number): string {
  if (milliseconds < 1000) return `${milliseconds}ms`;
  const seconds = Math.floor(milliseconds / 1000);
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`;
}

/** When a run started, with the time of day; empty for a timestamp that is none. */
export function formatRunDate(timestamp: string | null | undefined, now = new Date()): string {
  const date = parse(timestamp);
  if (!date) return '';
  // A timestamp in the future ends here too, since its difference is negative.
  if (now.getTime() - date.getTime() < MINUTE) return 'Just now';
  const clock = `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
  const days = calendarDaysBetween(date, now);
  if (days === 0) return `Today, ${clock}`;
  return days === 1 ? `Yesterday, ${clock}` : `${weekday(date)} ${dayAndMonth(date, now)}, ${clock}`;
}

/** How long ago, in a few lower-case words that read after "Last run" and "Edited". */
export function formatRelativeTime(timestamp: string | null | undefined, now = new Date()): string {
  const date = parse(timestamp);
  if (!date) return '';
  const elapsed = now.getTime() - date.getTime();
  if (elapsed < MINUTE) return 'just now';
  // Comes before the look at the calendar, so 23:50 seen at 00:10 reads "20 min ago" and not
  // "yesterday".
  if (elapsed < HOUR) return `${Math.floor(elapsed / MINUTE)} min ago`;
  const days = calendarDaysBetween(date, now);
  // Whole hours only: 09:05 seen at 15:00 is 5 hours and 55 minutes ago and reads "5 h ago".
  if (days === 0) return `${Math.floor(elapsed / HOUR)} h ago`;
  if (days === 1) return 'yesterday';
  // After a full week the weekday's name would mean today.
  return days < 7 ? weekday(date) : dayAndMonth(date, now);
}

function parse(timestamp: string | null | undefined): Date | null {
  // `NaN` makes an invalid date, which the next line turns into null. Passing null itself to
  // `Date` would give the start of 1970.
  const date = new Date(timestamp || NaN);
  return Number.isNaN(date.getTime()) ? null : date;
}

/** Rounded, since the days on which clocks change have 23 or 25 hours. */
function calendarDaysBetween(from: Date, to: Date): number {
  return Math.round((midnight(to) - midnight(from)) / DAY);
}

/**
 * Local midnight at the start of the date's day, so that two times on one day give the same
 * number.
 */
function midnight(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}

function weekday(date: Date): string {
  return WEEKDAYS[date.getDay()] ?? '';
}

function dayAndMonth(date: Date, now: Date): string {
  const text = `${date.getDate()} ${MONTHS[date.getMonth()] ?? ''}`;
  // The year is added only when it differs from that of `now`: "3 Nov 2025" when seen in 2026.
  return date.getFullYear() === now.getFullYear() ? text : `${text} ${date.getFullYear()}`;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
