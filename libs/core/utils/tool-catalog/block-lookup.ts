import type { ApiBlock, BlockId, ToolCategory } from '../models/block';
import { FORMER_BLOCK_NAMES } from './former-block-names';
import { TOOL_CATALOG } from './tool-catalog';

export function getBlockById(id: BlockId): ApiBlock;
export function getBlockById(id: string): ApiBlock | undefined;
export function getBlockById(id: string): ApiBlock | undefined {
  return TOOL_CATALOG.find((block) => block.id === id);
}

/**
 * The block that a stored step refers to. Blocks share methods, so a name that is given must fit as well, as the
 * present or as a former name of a block of that method.
 */
export function getBlockByMethod(method: string, name?: string): ApiBlock | undefined {
  if (name === undefined) return TOOL_CATALOG.find((block) => block.method === method);
  const block = getBlockByName(name);
  return block?.method === method ? block : undefined;
}

/** For runs, which keep nothing but the name of a step. */
export function getBlockByName(name: string): ApiBlock | undefined {
  const formerId = FORMER_BLOCK_NAMES.get(name);
  return TOOL_CATALOG.find((block) => block.name === name || block.id === formerId);
}

/** The name to show for a step that was stored under `name`. */
export function currentBlockName(name: string): string {
  return getBlockByName(name)?.name ?? name;
}

export function getBlocksByCategory(category: ToolCategory): readonly ApiBlock[] {
  return TOOL_CATALOG.filter((block) => block.toolCategory === category);
}

export function getAllCategories(): readonly ToolCategory[] {
  return [...new Set(TOOL_CATALOG.map((block) => block.toolCategory))];
}

/** A custom block replaces the built-in one of the same id, and stands after all built-in ones. */
export function mergeCustomBlocks(builtIn: readonly ApiBlock[], custom: readonly ApiBlock[]): readonly ApiBlock[] {
  const customIds = new Set(custom.map((block) => block.id));
  return [...builtIn.filter((block) => !customIds.has(block.id)), ...custom];
}
