/** Whole milliseconds since the process started, the measure of every start-up log line. */
export const sinceLaunchMs = (): number => Math.round(process.uptime() * 1000);
