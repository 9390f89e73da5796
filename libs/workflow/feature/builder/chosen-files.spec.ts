/*
 * These tests check how files chosen in a workflow's steps are read: the data file behind the
 * workflow's facts, and the watermark image behind its preview. The desk answers file reads with
 * promises that stay pending in a shared map, so each test decides when, and in which order, the
 * contents arrive. That makes late and overtaken answers testable without timers.
 */
import { createEnvironmentInjector } from '@angular/core';
import { beforeEach, describe, expect, it } from 'vitest';
import { StepEditing } from './step-editing';
import { BuilderDesk, documentOf, entryOf, settle } from './testing/builder-desk';
import { WatermarkImage } from './watermark-image';
import { WorkflowFacts } from './workflow-facts';

const MIB = 1024 * 1024;
const dataStep = (dataSourcePath: string) => ({
  blockMethod: 'import-data',
  blockName: 'Import data',
  parameterValues: { dataSourcePath },
});
const watermarkStep = (secondFilePath: string) => ({
  blockMethod: 'watermark',
  blockName: 'Watermark PDF',
  parameterValues: { secondFilePath },
});

/** Answers the pending read of each file, by path. */
let reads: Map<string, (content: string | null) => void>;
let desk: BuilderDesk;

beforeEach(() => {
  reads = new Map();
  // Keyed by the requested file, so a second read of the same path would replace the resolver of
  // the first.
  const read = (file: unknown) => new Promise<string | null>((resolve) => reads.set(String(file), resolve));
  desk = new BuilderDesk({ 'file:read-bytes': read, 'file:read-text': read, 'file:size': 4 });
});

describe('the data file', () => {
  const facts = () => desk.get(WorkflowFacts).dataFile();
  const answer = async (path: string, content: string | null) => {
    reads.get(path)?.(content);
    await settle();
  };

  beforeEach(async () => {
    const entries = ['a', 'b'].map((id) => entryOf(id, { document: documentOf(id, dataStep(`/in/${id}.csv`)) }));
    await desk.load(...entries, entryOf('plain'));
    desk.open('a');
  });

  // A file with only headers gets both a preview with 0 rows and the unreadable mark, while a
  // missing one gets no preview.
  it.each<[string, string | null, object]>([
    [
      'with rows',
      'Name,City\nMara,Lund\n',
      { preview: { columns: ['Name', 'City'], totalRowCount: 1, fileName: 'a.csv' } },
    ],
    ['with nothing but headers', 'Name,City\n', { preview: { totalRowCount: 0 }, unreadable: 'a.csv' }],
    ['that is gone', null, { unreadable: 'a.csv' }],
  ])('%s is told apart', async (_, content, expected) => {
    await answer('/in/a.csv', content);
    expect(facts()).toMatchObject(expected);
    desk.open('plain');
    expect(facts()).toEqual({});
  });

  it('of one workflow is never taken for that of another', async () => {
    desk.open('b');
    // The answer for a.csv comes last on purpose: b is open by then, so its columns must stay.
    await answer('/in/b.csv', 'B\n1\n');
    await answer('/in/a.csv', 'A\n1\n');
    expect(facts().preview?.columns).toEqual(['B']);
  });
});

describe('the watermark in the settings window', () => {
  const PNG = 'data:image/png;base64,AAAA';

  // The limit is 8 MiB, so one byte more is refused, as are an empty file and a TIFF.
  it.each<[string, number, string | undefined]>([
    ['/paid.png', 4, PNG],
    ['/paid.png', 8 * MIB + 1, undefined],
    ['/paid.png', 0, undefined],
    ['/paid.tiff', 4, undefined],
  ])('%s of %i bytes is drawn as %s, and dropped with the window', async (path, size, expected) => {
    desk.main.answer('file:size', size);
    await desk.load(entryOf('a', { document: documentOf('a', watermarkStep(path)) }));
    desk.open('a');
    const image = createEnvironmentInjector([WatermarkImage], desk.enter()).get(WatermarkImage);
    desk.get(StepEditing).openSettings(0);
    await settle();
    // A refused file must not even be read, which an empty preview alone wouldn't show.
    expect(reads.size).toBe(expected ? 1 : 0);
    reads.get(path)?.('AAAA');
    await settle();
    expect(image.preview()).toBe(expected);
    desk.get(StepEditing).closeSettings();
    await settle();
    expect(image.preview()).toBeUndefined();
  });
});
