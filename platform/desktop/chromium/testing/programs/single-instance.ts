// Claims the place that its first argument names, and hands its other arguments over when that is taken.
import { SingleInstance } from '../../system/single-instance';

const [place = '', ...args] = process.argv.slice(2);
const instance = new SingleInstance(place, (received) => console.log(`got ${received.join(' ')}`));
process.on('SIGTERM', () => {
  instance.stopAccepting();
  setTimeout(() => process.exit(), 300);
});
const first = await instance.claim(args);
console.log(first ? 'first' : 'handed over');
if (!first) process.exit();
