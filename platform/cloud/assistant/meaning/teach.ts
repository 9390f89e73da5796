import { readFileSync, writeFileSync } from 'node:fs';
import { serialize } from 'node:v8';
import EXAMPLES from './examples.json';
import type { Knowledge } from './knowledge';
import { netFrom } from './net';
import { teach } from './teacher';

const [, , net = '', file = ''] = process.argv;
const knowledge: Knowledge = { ...teach(EXAMPLES), net: netFrom(readFileSync(net)) };
writeFileSync(file, serialize(knowledge));
