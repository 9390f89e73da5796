/*
 * Checks the icon lookups against the real catalog and templates, so a block or template added
 * there without a fitting icon fails here.
 */
import { CURATED_WORKFLOW_TEMPLATES, TOOL_CATALOG, WORKFLOW_TEMPLATES } from '@orvend/core-utils';
import { getBlockIcon, getCategoryIcon, getStepIcon, getStepIconByName } from './step-icons';
import { getTemplateIcon } from './template-icons';

describe('step icons', () => {
  it('finds the icon of every block by its id, as a stored step and as a name in History', () => {
    for (const block of TOOL_CATALOG) {
      const icon = getBlockIcon(block.id, block.toolCategory);
      // The puzzle piece is the fallback, so seeing it means that the block has no icon of its
      // own.
      expect(icon.name, block.id).not.toBe('puzzle-piece');
      expect(icon.weight).toBe('outline');
      // Compares by identity, so all lookups must return the very same constant.
      expect(getStepIcon(block.method, block.name), block.id).toBe(icon);
      expect(getStepIconByName(block.name), block.id).toBe(icon);
    }
  });

  // The icons are looked up while this table is built, before any case runs. The row with
  // constructor would find an inherited member if the categories were a plain object.
  it.each([
    ['a method alone', getStepIcon('flatten'), 'layer-group'],
    ['an unknown method', getStepIcon('no-such-method'), 'puzzle-piece'],
    ['a name that is gone', getStepIconByName('A step that no longer exists'), 'puzzle-piece'],
    ['no block', getBlockIcon(''), 'puzzle-piece'],
    ['an unknown block of a category', getBlockIcon('no-such-block', 'protect'), 'shield-halved'],
    ['an unknown category', getCategoryIcon('constructor'), 'puzzle-piece'],
    ['a curated template', getTemplateIcon('curated-share-safely'), 'wand-magic-sparkles'],
  ])('%s', (_case, icon, name) => {
    expect(icon.name).toBe(name);
  });

  it('gives every written template a picture of its own kind', () => {
    // Templates without the curated prefix count as written by hand.
    const written = WORKFLOW_TEMPLATES.filter(({ id }) => !id.startsWith('curated-'));
    expect(written.map(({ id }) => getTemplateIcon(id).name)).not.toContain('wand-magic-sparkles');
    for (const step of CURATED_WORKFLOW_TEMPLATES.flatMap(({ steps }) => steps)) {
      expect(getStepIcon(step.blockMethod, step.blockName).name, step.blockName).not.toBe('puzzle-piece');
    }
  });
});
