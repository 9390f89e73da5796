export {
  currentBlockName,
  getAllCategories,
  getBlockById,
  getBlockByMethod,
  getBlockByName,
  getBlocksByCategory,
  mergeCustomBlocks,
} from './block-lookup';
export { NO_BBOX } from './define';
export { FORMER_BLOCK_NAMES } from './former-block-names';
export { TOOL_CATALOG } from './tool-catalog';
