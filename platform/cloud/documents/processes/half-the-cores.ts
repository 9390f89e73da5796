import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';

/**
 * Keeps this process, and all that it starts from now on, to half of its processor cores: the application works on the
 * same machine.
 */
export function keepToHalfTheCores(): void {
  const status = readFileSync('/proc/self/status', 'utf8');
  const cores = (/^Cpus_allowed_list:\s*(\S+)/m.exec(status)?.[1] ?? '0').split(',').flatMap((range) => {
    const [first = 0, last = first] = range.split('-').map(Number);
    return Array.from({ length: last - first + 1 }, (_, index) => first + index);
  });
  const half = cores.slice(0, Math.ceil(cores.length / 2));
  const args = ['--all-tasks', '--cpu-list', '--pid', half.join(','), String(process.pid)];
  // Where this isn't allowed, the queue alone keeps the work small.
  spawnSync('taskset', args, { stdio: 'ignore' });
}
