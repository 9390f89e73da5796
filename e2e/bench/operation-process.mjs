// Carries out one operation whenever it is asked to, like the engine's worker, which stays between operations.
import { OPERATIONS } from './operations.mjs';

const [name = '', modulePath = '', enginePath = '', job = '{}'] = process.argv.slice(2);
const operation = OPERATIONS[name];
if (!operation) throw new Error(`There is no operation ${name}`);
const library = await import(modulePath);
const engine = await library.PaxlinEngine.getInstance(enginePath);
process.on('message', () => {
  const start = performance.now();
  operation({ library, engine, ...JSON.parse(job) });
  const milliseconds = performance.now() - start;
  process.send?.({ milliseconds, megabytes: process.resourceUsage().maxRSS / 1024 });
});
