/*
 * Tests the catalogue's own consistency first and the lookups that rely on it afterwards. Stored
 * steps and runs refer to blocks by method or name, so these tests guard what keeps old records
 * readable.
 */
import { describe, expect, it } from 'vitest';
import {
  currentBlockName,
  FORMER_BLOCK_NAMES,
  getAllCategories,
  getBlockById,
  getBlockByMethod,
  getBlockByName,
  getBlocksByCategory,
  mergeCustomBlocks,
  TOOL_CATALOG,
} from './index';

describe('step catalogue', () => {
  it('names every block once, under its present or a former name', () => {
    const names = [...TOOL_CATALOG.map((block) => block.name), ...FORMER_BLOCK_NAMES.keys()];
    // Present and former names share one set because `getBlockByName` matches either and takes the
    // first hit; a name used twice could lead to the wrong block.
    expect(new Set(names).size).toBe(names.length);
    expect(new Set(TOOL_CATALOG.map((block) => block.id)).size).toBe(TOOL_CATALOG.length);
    for (const id of FORMER_BLOCK_NAMES.values()) expect(getBlockById(id)).toBeDefined();
  });

  it('offers every default among its options, and a label for each option', () => {
    for (const parameter of TOOL_CATALOG.flatMap((block) => block.parameters)) {
      if (!parameter.options) continue;
      expect(parameter.options).toContain(parameter.defaultValue);
      expect(parameter.optionLabels).toHaveLength(parameter.options.length);
    }
  });

  it('lists each category in catalogue order', () => {
    expect(getAllCategories()).toEqual(['data', 'optimize', 'organize', 'protect', 'redact', 'convert', 'extract']);
    // This holds only while the blocks of a category stand together. An order of data, optimize,
    // data would come back as data, data, optimize.
    expect(getAllCategories().flatMap(getBlocksByCategory)).toEqual(TOOL_CATALOG);
    expect(getBlocksByCategory('custom')).toEqual([]);
  });
});

describe('block lookup', () => {
  // Without a name the first block of the method wins, so `convert` gives `pdf-to-pdfa`. With a
  // name, spelling and case must match exactly and the method must fit: `Extract PII` exists, but
  // not under `protect`.
  it.each([
    ['merge', undefined, 'merge-pdfs'],
    ['convert', undefined, 'pdf-to-pdfa'],
    ['convert', 'PDF to Word, Excel or PowerPoint', 'pdf-to-office'],
    ['convert', 'PDF to Word/Excel/PPT', 'pdf-to-office'],
    ['ocr', 'Make searchable (OCR)', 'ocr-pdf'],
    ['delete', 'Delete Pages', 'delete-pages'],
    ['delete', 'delete pages', undefined],
    ['protect', 'Extract PII', undefined],
    ['merge', '', undefined],
    ['merge', 'Never A Step', undefined],
    ['non-existent', undefined, undefined],
  ])('finds the block of a stored step: %s, %s', (method, name, id) => {
    expect(getBlockByMethod(method, name)?.id).toBe(id);
  });

  it('finds a run’s step by its name alone and shows its present name', () => {
    expect(getBlockByName('Extract PII')?.id).toBe('extract-pii');
    expect(currentBlockName('OCR PDF')).toBe('OCR');
    expect(currentBlockName('Never A Step')).toBe('Never A Step');
  });

  it('lets a custom block take the place of a built-in one', () => {
    // The copy keeps the id of the third block, and that id alone decides what is replaced.
    const custom = { ...TOOL_CATALOG[2]!, name: 'Mine', isCustom: true };
    const merged = mergeCustomBlocks(TOOL_CATALOG, [custom]);
    // One block goes and one comes, so the length stays the same, but the new one stands last and
    // not third.
    expect(merged).toHaveLength(TOOL_CATALOG.length);
    expect(merged.at(-1)).toBe(custom);
    expect(merged.filter((block) => block.id === custom.id)).toEqual([custom]);
  });
});
