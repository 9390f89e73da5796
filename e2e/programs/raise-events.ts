// Sends usage events like a single launch of the application.
import { analytics, configureAnalytics, drainAnalyticsSpool, flushAnalyticsToDisk } from '../../host/analytics';

const [dataFolder = '', maxEvents, eventsAtStart] = process.argv.slice(2);
configureAnalytics({ dataFolder, version: '1.0.0', packaged: true });
let raised = 0;
const raise = (): void => {
  if (raised >= Number(maxEvents)) return;
  raised++;
  void analytics().track('RunStep', { step_index: raised, note: 'Größe' }, 1);
};
// Flushes before it reports the number, and exits only once that number is written.
process.once('SIGTERM', () => {
  flushAnalyticsToDisk();
  process.stdout.write(String(raised), () => process.exit(0));
});
for (let event = 0; event < Number(eventsAtStart); event++) raise();
drainAnalyticsSpool();
// Printed after the SIGTERM handler is in place, so a reader may stop the process from here on.
// The interval keeps it running even when the limit is reached.
process.stdout.write('up');
setInterval(raise, 2);
