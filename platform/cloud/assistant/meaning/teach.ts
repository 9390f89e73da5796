import { readFileSync, writeFileSync } from 'node:fs';
import { serialize } from 'node:v8';
import { examplesIn } from './examples';
import type { Knowledge } from './knowledge';
import { Net, netFrom } from './net';
import { teach } from './teacher';

const [, , examples = '', net = '', file = ''] = process.argv;
const learned = netFrom(readFileSync(net));
const knowledge: Knowledge = { ...teach(examplesIn(examples), new Net(learned)), net: learned };
writeFileSync(file, serialize(knowledge));
