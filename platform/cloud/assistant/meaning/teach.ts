import { writeFileSync } from 'node:fs';
import { serialize } from 'node:v8';
import EXAMPLES from './examples.json';
import { teach } from './teacher';

const [, , file = ''] = process.argv;
writeFileSync(file, serialize(teach(EXAMPLES)));
