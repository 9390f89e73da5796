/*
 * Finds the outline icon for a block, a category or a step. A step is first resolved to its
 * catalog block by method, name or both; the block's id then selects the icon, the block's
 * category is the second choice, and the puzzle piece is the last. Each lookup therefore returns
 * an icon, even for text it does not know.
 */
import type { BlockId, ToolCategory } from '@orvend/core-utils';
import { getBlockByMethod, getBlockByName } from '@orvend/core-utils';
import {
  faCircleInfoOutline,
  faDatabaseOutline,
  faEyeSlashOutline,
  faFileCsvOutline,
  faFileExportOutline,
  faFileImageOutline,
  faFilePdfOutline,
  faFileWordOutline,
  faFolderTreeOutline,
  faFontOutline,
  faGaugeHighOutline,
  faHighlighterOutline,
  faImageOutline,
  faLayerGroupOutline,
  faListCheckOutline,
  faLockOutline,
  faLockOpenOutline,
  faMagnifyingGlassOutline,
  faObjectGroupOutline,
  faPuzzlePieceOutline,
  faReceiptOutline,
  faRightLeftOutline,
  faRotateOutline,
  faScissorsOutline,
  faShieldHalvedOutline,
  faStampOutline,
  faTableCellsOutline,
  faTagsOutline,
  faTrashCanOutline,
  faUserShieldOutline,
} from './outline-icons';
import type { IconDefinition } from './svg-icon';

/**
 * Built once when the module loads. Calling iconsOf above its definition works because function
 * declarations are hoisted.
 */
const BLOCK_ICONS = iconsOf<BlockId>({
  'flatten-pdf': faLayerGroupOutline,
  'optimize-pdf': faGaugeHighOutline,
  'ocr-pdf': faFontOutline,
  'rotate-pdf': faRotateOutline,
  'delete-pages': faTrashCanOutline,
  'split-pdf': faScissorsOutline,
  'merge-pdfs': faObjectGroupOutline,
  'set-pdf-properties': faTagsOutline,
  'protect-pdf': faLockOutline,
  'unprotect-pdf': faLockOpenOutline,
  'watermark-pdf': faStampOutline,
  'redact-pdf': faEyeSlashOutline,
  'pdf-to-pdfa': faFilePdfOutline,
  'office-to-pdf': faFileWordOutline,
  'pdf-to-office': faFileExportOutline,
  'image-to-pdf': faImageOutline,
  'pdf-to-image': faFileImageOutline,
  'misc-to-pdf': faRightLeftOutline,
  'extract-pii': faUserShieldOutline,
  'extract-invoice': faReceiptOutline,
  'extract-text-bounding-boxes': faHighlighterOutline,
  'extract-tables': faTableCellsOutline,
  'extract-form-fields': faListCheckOutline,
  'extract-pdf-properties': faCircleInfoOutline,
  'import-data': faFileCsvOutline,
});

/**
 * Second choice after the block's own icon. The entry custom looks the same as the fallback.
 */
const CATEGORY_ICONS = iconsOf<ToolCategory>({
  convert: faRightLeftOutline,
  organize: faFolderTreeOutline,
  protect: faShieldHalvedOutline,
  extract: faMagnifyingGlassOutline,
  redact: faEyeSlashOutline,
  optimize: faGaugeHighOutline,
  custom: faPuzzlePieceOutline,
  data: faDatabaseOutline,
});

/** The type makes sure that every known name has an icon. The map is read with any string, which may be unknown. */
function iconsOf<Name extends string>(
  icons: Readonly<Record<Name, IconDefinition>>,
): ReadonlyMap<string, IconDefinition> {
  // A Map finds its own entries alone, so a name such as constructor gives undefined and not an
  // inherited member.
  return new Map(Object.entries<IconDefinition>(icons));
}

export function getCategoryIcon(category: string): IconDefinition {
  return CATEGORY_ICONS.get(category) ?? faPuzzlePieceOutline;
}

export function getBlockIcon(blockId: string, toolCategory = ''): IconDefinition {
  // An unknown block with the category protect gets the shield; with no category the empty string
  // matches nothing and gives the puzzle piece.
  return BLOCK_ICONS.get(blockId) ?? getCategoryIcon(toolCategory);
}

/** The icon of a stored step. Several blocks can share a method, and names can change, so both are looked up. */
export function getStepIcon(blockMethod: string, blockName = ''): IconDefinition {
  // Goes from exact to loose: method with name, then method alone in case the name changed, then
  // name alone in case the method did. An empty name skips both lookups that need it.
  const block =
    (blockName && getBlockByMethod(blockMethod, blockName)) ||
    getBlockByMethod(blockMethod) ||
    (blockName && getBlockByName(blockName));
  return block ? getBlockIcon(block.id, block.toolCategory) : faPuzzlePieceOutline;
}

/** The icon of a step of which run history kept the name only. */
export function getStepIconByName(blockName: string): IconDefinition {
  // Without a method there is no second way to find the block, so a renamed one ends at the puzzle
  // piece.
  const block = getBlockByName(blockName);
  return block ? getBlockIcon(block.id, block.toolCategory) : faPuzzlePieceOutline;
}
