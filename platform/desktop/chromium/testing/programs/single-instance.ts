// Tries to become the running instance for the folder in the first argument, or hands the other arguments over.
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
