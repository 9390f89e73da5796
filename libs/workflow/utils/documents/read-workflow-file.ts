import type { ParameterValues, PersistedStep, WorkflowDocument } from '@orvend/core-utils';
import { CURRENT_SCHEMA_VERSION } from '@orvend/core-utils';
import * as z from 'zod';
import { migratePersistedStep } from './migrate-step';

export const MAX_NAME_LENGTH = 200;
export const MAX_IMPORTED_STEPS = 100;
/** More for each step than any has, and few enough to be read between two frames. */
const MAX_VALUES = 30 * MAX_IMPORTED_STEPS;
/** The most entries in page lists, search terms, templates and paths; the builder reads them on every change. */
const MAX_LIST_ENTRIES = 20_000;

const text = z.string().catch('');

const workflowFile = z.object({
  id: z.string().min(1),
  name: z.string().refine((name) => name.trim() !== ''),
  description: text,
  category: z.string().optional().catch(undefined),
  namingTemplate: text,
  // Only counted at first: the limits come before any step is read.
  steps: z.custom<readonly unknown[]>(Array.isArray),
  schemaVersion: z.number().catch(1),
  createdAt: text,
  updatedAt: text,
});

const flag = z.literal(true).optional().catch(undefined);
const workflowStep = z.object({
  blockMethod: z.string().default(''),
  blockName: text,
  // Their values are read by hand: a schema for each of thousands would stop the page.
  parameterValues: z
    .custom<Readonly<Record<string, unknown>>>((value) => typeof value === 'object' && !Array.isArray(value))
    .nullish(),
  pauseForReview: flag,
  reviewMergeOrder: flag,
});

/**
 * Reads a workflow file, which may come from anybody: only what a workflow has is taken over. Fails with a sentence
 * for the log.
 */
export function deserializeWorkflow(content: string): WorkflowDocument {
  const { data: file } = workflowFile.safeParse(parse(content));
  if (!file) throw new Error('Invalid workflow document: missing required fields (id, name, steps)');
  const { category, steps, schemaVersion, ...members } = file;
  if (file.name.length > MAX_NAME_LENGTH) {
    throw new Error(`The workflow name is longer than ${MAX_NAME_LENGTH} characters`);
  }
  if (steps.length > MAX_IMPORTED_STEPS) throw new Error(`The file has more than ${MAX_IMPORTED_STEPS} steps`);
  return {
    ...members,
    ...(category !== undefined && { category }),
    steps: steps.map((step, index) => migratePersistedStep(readStep(step, index + 1))),
    schemaVersion: Math.max(schemaVersion, CURRENT_SCHEMA_VERSION),
  };
}

function parse(content: string): unknown {
  refuseTooManyValues(content);
  try {
    // Some editors put a mark before the text.
    return JSON.parse(content.replace(/^\uFEFF/, ''));
  } catch {
    throw new Error('This file is not valid JSON, so it is not a workflow file');
  }
}

const [QUOTE, BACKSLASH, COMMA, BRACE, BRACKET, BAR, SLASH] = Array.from('"\\,{[|/', (character) =>
  character.charCodeAt(0),
);

/** Parsing a text that is nothing but brackets would stop the page for most of a second; this takes no time. */
function refuseTooManyValues(content: string): void {
  let values = 0;
  let entries = 0;
  let inText = false;
  for (let i = 0; i < content.length; i++) {
    const code = content.charCodeAt(i);
    if (code === QUOTE) inText = !inText;
    else if (inText && code === BACKSLASH) i++;
    else if (inText && (code === COMMA || code === BRACE || code === BAR || code === SLASH)) entries++;
    else if (!inText && (code === COMMA || code === BRACE || code === BRACKET)) values++;
    if (values > MAX_VALUES) throw new Error(`The file has more than ${MAX_VALUES} values`);
    if (entries > MAX_LIST_ENTRIES) throw new Error(`The settings have more than ${MAX_LIST_ENTRIES} entries`);
  }
}

function readStep(value: unknown, number: number): PersistedStep {
  const { data, error } = workflowStep.safeParse(value);
  if (error) throw new Error(`Step ${number} ${problemOf(error.issues[0]?.path[0])}`);
  const { parameterValues, pauseForReview, reviewMergeOrder, ...names } = data;
  return {
    ...names,
    parameterValues: readSettings(parameterValues ?? {}, number),
    ...(pauseForReview && { pauseForReview }),
    ...(reviewMergeOrder && { reviewMergeOrder }),
  };
}

function problemOf(member: PropertyKey | undefined): string {
  if (member === undefined) return 'is not a valid step';
  return member === 'blockMethod' ? 'has an unreadable tool name' : 'has settings in an unexpected format';
}

/** Names that would change the object itself when settings are copied into it. */
const RESERVED_NAMES: ReadonlySet<string> = new Set(['__proto__', 'constructor', 'prototype']);

function readSettings(values: Readonly<Record<string, unknown>>, stepNumber: number): ParameterValues {
  const settings: Record<string, string> = {};
  for (const [name, value] of Object.entries(values)) {
    if (RESERVED_NAMES.has(name)) continue;
    if (typeof value === 'string') settings[name] = value;
    else if (typeof value === 'number' || typeof value === 'boolean') settings[name] = String(value);
    else throw new Error(`Step ${stepNumber} has an unreadable setting "${name}"`);
  }
  return settings;
}
