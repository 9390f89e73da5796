import { readFileSync, writeFileSync } from 'node:fs';
import { serialize } from 'node:v8';
import { examplesIn } from './examples';
import type { Knowledge } from './knowledge';
import { netFrom } from './net';
import { teach } from './teacher';

const [, , examples = '', net = '', file = ''] = process.argv;
const knowledge: Knowledge = { ...teach(examplesIn(examples)), net: netFrom(readFileSync(net)) };
writeFileSync(file, serialize(knowledge));
