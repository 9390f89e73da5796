/*
 * Turns regular-weight Phosphor files into IconDefinitions for steps, templates and states. The
 * text loader makes each asset import the SVG markup itself as a string, which faToSvgIcon later
 * searches for the drawing area and the path; a URL in its place would leave nothing to match. The
 * name field often differs from the asset's file name, so a picture can be swapped by changing the
 * import path while the exported constant and the name, which the specs compare, stay as they are.
 * Everything here is constant data, with no functions and no changing state.
 */
import bookOpen from '@phosphor-icons/core/assets/regular/book-open.svg' with { loader: 'text' };
import boxArchive from '@phosphor-icons/core/assets/regular/archive.svg' with { loader: 'text' };
import briefcase from '@phosphor-icons/core/assets/regular/briefcase.svg' with { loader: 'text' };
import calculator from '@phosphor-icons/core/assets/regular/calculator.svg' with { loader: 'text' };
import camera from '@phosphor-icons/core/assets/regular/camera.svg' with { loader: 'text' };
import chartBar from '@phosphor-icons/core/assets/regular/chart-bar.svg' with { loader: 'text' };
import circleCheck from '@phosphor-icons/core/assets/regular/check-circle.svg' with { loader: 'text' };
import circleExclamation from '@phosphor-icons/core/assets/regular/warning-circle.svg' with { loader: 'text' };
import circleInfo from '@phosphor-icons/core/assets/regular/info.svg' with { loader: 'text' };
import circleMinus from '@phosphor-icons/core/assets/regular/minus-circle.svg' with { loader: 'text' };
import circlePause from '@phosphor-icons/core/assets/regular/pause-circle.svg' with { loader: 'text' };
import circleXmark from '@phosphor-icons/core/assets/regular/x-circle.svg' with { loader: 'text' };
import clipboardCheck from '@phosphor-icons/core/assets/regular/seal-check.svg' with { loader: 'text' };
import clipboardList from '@phosphor-icons/core/assets/regular/clipboard-text.svg' with { loader: 'text' };
import clock from '@phosphor-icons/core/assets/regular/clock.svg' with { loader: 'text' };
import clockRotateLeft from '@phosphor-icons/core/assets/regular/clock-counter-clockwise.svg' with { loader: 'text' };
import database from '@phosphor-icons/core/assets/regular/database.svg' with { loader: 'text' };
import eyeSlash from '@phosphor-icons/core/assets/regular/eye-slash.svg' with { loader: 'text' };
import fileCircleCheck from '@phosphor-icons/core/assets/regular/check-square-offset.svg' with { loader: 'text' };
import fileContract from '@phosphor-icons/core/assets/regular/scroll.svg' with { loader: 'text' };
import fileCsv from '@phosphor-icons/core/assets/regular/file-csv.svg' with { loader: 'text' };
import fileExcel from '@phosphor-icons/core/assets/regular/file-xls.svg' with { loader: 'text' };
import fileExport from '@phosphor-icons/core/assets/regular/file-arrow-up.svg' with { loader: 'text' };
import fileImage from '@phosphor-icons/core/assets/regular/file-image.svg' with { loader: 'text' };
import fileImport from '@phosphor-icons/core/assets/regular/file-arrow-down.svg' with { loader: 'text' };
import fileInvoiceDollar from '@phosphor-icons/core/assets/regular/invoice.svg' with { loader: 'text' };
import fileLines from '@phosphor-icons/core/assets/regular/file-text.svg' with { loader: 'text' };
import filePdf from '@phosphor-icons/core/assets/regular/file-pdf.svg' with { loader: 'text' };
import filePowerpoint from '@phosphor-icons/core/assets/regular/file-ppt.svg' with { loader: 'text' };
import fileSignature from '@phosphor-icons/core/assets/regular/signature.svg' with { loader: 'text' };
import fileWord from '@phosphor-icons/core/assets/regular/file-doc.svg' with { loader: 'text' };
import fileXmark from '@phosphor-icons/core/assets/regular/file-x.svg' with { loader: 'text' };
import filter from '@phosphor-icons/core/assets/regular/funnel.svg' with { loader: 'text' };
import fingerprint from '@phosphor-icons/core/assets/regular/fingerprint.svg' with { loader: 'text' };
import folder from '@phosphor-icons/core/assets/regular/folder.svg' with { loader: 'text' };
import folderOpen from '@phosphor-icons/core/assets/regular/folder-open.svg' with { loader: 'text' };
import folderTree from '@phosphor-icons/core/assets/regular/tree-structure.svg' with { loader: 'text' };
import font from '@phosphor-icons/core/assets/regular/text-aa.svg' with { loader: 'text' };
import gaugeHigh from '@phosphor-icons/core/assets/regular/gauge.svg' with { loader: 'text' };
import gavel from '@phosphor-icons/core/assets/regular/gavel.svg' with { loader: 'text' };
import globe from '@phosphor-icons/core/assets/regular/globe.svg' with { loader: 'text' };
import handshake from '@phosphor-icons/core/assets/regular/handshake.svg' with { loader: 'text' };
import highlighter from '@phosphor-icons/core/assets/regular/highlighter.svg' with { loader: 'text' };
import idCard from '@phosphor-icons/core/assets/regular/identification-card.svg' with { loader: 'text' };
import image from '@phosphor-icons/core/assets/regular/image.svg' with { loader: 'text' };
import landmark from '@phosphor-icons/core/assets/regular/bank.svg' with { loader: 'text' };
import layerGroup from '@phosphor-icons/core/assets/regular/stack.svg' with { loader: 'text' };
import listCheck from '@phosphor-icons/core/assets/regular/list-checks.svg' with { loader: 'text' };
import lock from '@phosphor-icons/core/assets/regular/lock.svg' with { loader: 'text' };
import lockOpen from '@phosphor-icons/core/assets/regular/lock-open.svg' with { loader: 'text' };
import magnifyingGlass from '@phosphor-icons/core/assets/regular/magnifying-glass.svg' with { loader: 'text' };
import objectGroup from '@phosphor-icons/core/assets/regular/arrows-merge.svg' with { loader: 'text' };
import play from '@phosphor-icons/core/assets/regular/play.svg' with { loader: 'text' };
import puzzlePiece from '@phosphor-icons/core/assets/regular/puzzle-piece.svg' with { loader: 'text' };
import receipt from '@phosphor-icons/core/assets/regular/receipt.svg' with { loader: 'text' };
import rightLeft from '@phosphor-icons/core/assets/regular/arrows-left-right.svg' with { loader: 'text' };
import rotate from '@phosphor-icons/core/assets/regular/arrows-clockwise.svg' with { loader: 'text' };
import rotateRight from '@phosphor-icons/core/assets/regular/arrow-clockwise.svg' with { loader: 'text' };
import sackDollar from '@phosphor-icons/core/assets/regular/coins.svg' with { loader: 'text' };
import scaleBalanced from '@phosphor-icons/core/assets/regular/scales.svg' with { loader: 'text' };
import scissors from '@phosphor-icons/core/assets/regular/scissors.svg' with { loader: 'text' };
import shieldHalved from '@phosphor-icons/core/assets/regular/shield-checkered.svg' with { loader: 'text' };
import stamp from '@phosphor-icons/core/assets/regular/stamp.svg' with { loader: 'text' };
import tableCells from '@phosphor-icons/core/assets/regular/table.svg' with { loader: 'text' };
import tags from '@phosphor-icons/core/assets/regular/tag.svg' with { loader: 'text' };
import trashCan from '@phosphor-icons/core/assets/regular/trash.svg' with { loader: 'text' };
import triangleExclamation from '@phosphor-icons/core/assets/regular/warning.svg' with { loader: 'text' };
import userShield from '@phosphor-icons/core/assets/regular/user-focus.svg' with { loader: 'text' };
import vault from '@phosphor-icons/core/assets/regular/vault.svg' with { loader: 'text' };
import wandMagicSparkles from '@phosphor-icons/core/assets/regular/magic-wand.svg' with { loader: 'text' };
import type { IconDefinition } from './svg-icon';

// Outline icons illustrate steps, templates and states.
export const faBookOpenOutline: IconDefinition = { name: 'book-open', weight: 'outline', svg: bookOpen };
/**
 * The asset is called archive; the name field keeps box-archive, so look it up by the import path
 * when searching the icon set.
 */
export const faBoxArchiveOutline: IconDefinition = { name: 'box-archive', weight: 'outline', svg: boxArchive };
export const faBriefcaseOutline: IconDefinition = { name: 'briefcase', weight: 'outline', svg: briefcase };
export const faCalculatorOutline: IconDefinition = { name: 'calculator', weight: 'outline', svg: calculator };
export const faCameraOutline: IconDefinition = { name: 'camera', weight: 'outline', svg: camera };
export const faChartBarOutline: IconDefinition = { name: 'chart-bar', weight: 'outline', svg: chartBar };
/**
 * Shares the name circle-check with the solid faCircleCheck. The name alone does not tell the two
 * apart, and faToSvgIcon does not carry the weight over.
 */
export const faCircleCheckOutline: IconDefinition = { name: 'circle-check', weight: 'outline', svg: circleCheck };
/**
 * Drawn from warning-circle, the round warning; the three-cornered one is
 * faTriangleExclamationOutline.
 */
export const faCircleExclamationOutline: IconDefinition = {
  name: 'circle-exclamation',
  weight: 'outline',
  svg: circleExclamation,
};
/**
 * Stands for the extract-pdf-properties block in step-icons.ts. The asset is called just info.
 */
export const faCircleInfoOutline: IconDefinition = { name: 'circle-info', weight: 'outline', svg: circleInfo };
export const faCircleMinusOutline: IconDefinition = { name: 'circle-minus', weight: 'outline', svg: circleMinus };
export const faCirclePauseOutline: IconDefinition = { name: 'circle-pause', weight: 'outline', svg: circlePause };
export const faCircleXmarkOutline: IconDefinition = { name: 'circle-xmark', weight: 'outline', svg: circleXmark };
/**
 * The picture is seal-check, so users see a checked seal and not a clipboard, whatever the name
 * says.
 */
export const faClipboardCheckOutline: IconDefinition = {
  name: 'clipboard-check',
  weight: 'outline',
  svg: clipboardCheck,
};
/**
 * Comes from clipboard-text and, unlike faClipboardCheckOutline, does show a clipboard.
 */
export const faClipboardListOutline: IconDefinition = { name: 'clipboard-list', weight: 'outline', svg: clipboardList };
/**
 * One of three clocks in this folder: this one is regular, faClock is filled, and
 * PREVIOUS_CHATS_ICON is bold.
 */
export const faClockOutline: IconDefinition = { name: 'clock', weight: 'outline', svg: clock };
/**
 * Rotating left means counter-clockwise here, as the asset name clock-counter-clockwise shows. The
 * solid twin uses the bold file of the same drawing.
 */
export const faClockRotateLeftOutline: IconDefinition = {
  name: 'clock-rotate-left',
  weight: 'outline',
  svg: clockRotateLeft,
};
/**
 * Stands for the data category, so a block of that category without an icon of its own falls back
 * to it.
 */
export const faDatabaseOutline: IconDefinition = { name: 'database', weight: 'outline', svg: database };
/**
 * Serves both the redact-pdf block and the redact category, so an unknown block of that category
 * looks the same as redact-pdf.
 */
export const faEyeSlashOutline: IconDefinition = { name: 'eye-slash', weight: 'outline', svg: eyeSlash };
/**
 * Drawn from check-square-offset: a checked square, with neither a file nor a circle in it.
 */
export const faFileCircleCheckOutline: IconDefinition = {
  name: 'file-circle-check',
  weight: 'outline',
  svg: fileCircleCheck,
};
/**
 * The asset is scroll, so a contract is shown as a rolled document.
 */
export const faFileContractOutline: IconDefinition = { name: 'file-contract', weight: 'outline', svg: fileContract };
/**
 * Stands for the import-data block, which uses this and not faFileImportOutline.
 */
export const faFileCsvOutline: IconDefinition = { name: 'file-csv', weight: 'outline', svg: fileCsv };
/**
 * The icon set names this file by its extension, file-xls, and does the same for the Word and
 * PowerPoint icons below.
 */
export const faFileExcelOutline: IconDefinition = { name: 'file-excel', weight: 'outline', svg: fileExcel };
/**
 * Drawn from file-arrow-up, so exporting points up and importing, in faFileImportOutline, points
 * down. The pdf-to-office block uses it.
 */
export const faFileExportOutline: IconDefinition = { name: 'file-export', weight: 'outline', svg: fileExport };
/**
 * Marks pdf-to-image, where images come out. The opposite block, image-to-pdf, has faImageOutline,
 * so swapping the two would mix up the directions.
 */
export const faFileImageOutline: IconDefinition = { name: 'file-image', weight: 'outline', svg: fileImage };
export const faFileImportOutline: IconDefinition = { name: 'file-import', weight: 'outline', svg: fileImport };
/**
 * Drawn from invoice. The extract-invoice block does not use it but takes faReceiptOutline.
 */
export const faFileInvoiceDollarOutline: IconDefinition = {
  name: 'file-invoice-dollar',
  weight: 'outline',
  svg: fileInvoiceDollar,
};
export const faFileLinesOutline: IconDefinition = { name: 'file-lines', weight: 'outline', svg: fileLines };
/**
 * Marks the pdf-to-pdfa block. The solid faFilePdf has the same name and a bold drawing.
 */
export const faFilePdfOutline: IconDefinition = { name: 'file-pdf', weight: 'outline', svg: filePdf };
export const faFilePowerpointOutline: IconDefinition = {
  name: 'file-powerpoint',
  weight: 'outline',
  svg: filePowerpoint,
};
/**
 * The asset is signature alone, so no file outline surrounds it, unlike its neighbours.
 */
export const faFileSignatureOutline: IconDefinition = { name: 'file-signature', weight: 'outline', svg: fileSignature };
/**
 * Stands for the whole office-to-pdf block, not just for Word input; the asset is file-doc.
 */
export const faFileWordOutline: IconDefinition = { name: 'file-word', weight: 'outline', svg: fileWord };
export const faFileXmarkOutline: IconDefinition = { name: 'file-xmark', weight: 'outline', svg: fileXmark };
/**
 * The asset is funnel, so searching the icon set for filter does not lead to this file.
 */
export const faFilterOutline: IconDefinition = { name: 'filter', weight: 'outline', svg: filter };
export const faFingerprintOutline: IconDefinition = { name: 'fingerprint', weight: 'outline', svg: fingerprint };
export const faFolderOpenOutline: IconDefinition = { name: 'folder-open', weight: 'outline', svg: folderOpen };
export const faFolderOutline: IconDefinition = { name: 'folder', weight: 'outline', svg: folder };
/**
 * Drawn from tree-structure, a diagram of linked nodes and not folders. It is the picture of the
 * organize category.
 */
export const faFolderTreeOutline: IconDefinition = { name: 'folder-tree', weight: 'outline', svg: folderTree };
/**
 * Drawn from text-aa and used for the ocr-pdf block, whose result is text.
 */
export const faFontOutline: IconDefinition = { name: 'font', weight: 'outline', svg: font };
/**
 * Used twice in step-icons.ts, for the optimize-pdf block and for the optimize category, so
 * changing the drawing changes both.
 */
export const faGaugeHighOutline: IconDefinition = { name: 'gauge-high', weight: 'outline', svg: gaugeHigh };
export const faGavelOutline: IconDefinition = { name: 'gavel', weight: 'outline', svg: gavel };
export const faGlobeOutline: IconDefinition = { name: 'globe', weight: 'outline', svg: globe };
export const faHandshakeOutline: IconDefinition = { name: 'handshake', weight: 'outline', svg: handshake };
/**
 * Marks the extract-text-bounding-boxes block.
 */
export const faHighlighterOutline: IconDefinition = { name: 'highlighter', weight: 'outline', svg: highlighter };
export const faIdCardOutline: IconDefinition = { name: 'id-card', weight: 'outline', svg: idCard };
export const faImageOutline: IconDefinition = { name: 'image', weight: 'outline', svg: image };
/**
 * The asset is bank, a building with columns.
 */
export const faLandmarkOutline: IconDefinition = { name: 'landmark', weight: 'outline', svg: landmark };
/**
 * Drawn from stack and used for flatten-pdf. The step spec looks up the method flatten and expects
 * the name layer-group, so renaming it breaks that case.
 */
export const faLayerGroupOutline: IconDefinition = { name: 'layer-group', weight: 'outline', svg: layerGroup };
/**
 * Marks the extract-form-fields block; the asset has the plural name list-checks.
 */
export const faListCheckOutline: IconDefinition = { name: 'list-check', weight: 'outline', svg: listCheck };
/**
 * The counterpart of faLockOutline: this one marks unprotect-pdf and the closed lock marks
 * protect-pdf.
 */
export const faLockOpenOutline: IconDefinition = { name: 'lock-open', weight: 'outline', svg: lockOpen };
export const faLockOutline: IconDefinition = { name: 'lock', weight: 'outline', svg: lock };
/**
 * The picture of the extract category, which shows when an extracting block has no entry of its
 * own.
 */
export const faMagnifyingGlassOutline: IconDefinition = {
  name: 'magnifying-glass',
  weight: 'outline',
  svg: magnifyingGlass,
};
/**
 * Drawn from arrows-merge, which suits its use for the merge-pdfs block better than the name
 * suggests.
 */
export const faObjectGroupOutline: IconDefinition = { name: 'object-group', weight: 'outline', svg: objectGroup };
export const faPlayOutline: IconDefinition = { name: 'play', weight: 'outline', svg: play };
/**
 * The fallback of step-icons.ts for unknown blocks, steps and categories. The spec treats the name
 * puzzle-piece as the sign that a lookup failed, so a block in the catalog must not use it.
 */
export const faPuzzlePieceOutline: IconDefinition = { name: 'puzzle-piece', weight: 'outline', svg: puzzlePiece };
/**
 * Marks the extract-invoice block, although faFileInvoiceDollarOutline is drawn from the invoice
 * asset.
 */
export const faReceiptOutline: IconDefinition = { name: 'receipt', weight: 'outline', svg: receipt };
/**
 * Shared by the misc-to-pdf block and the convert category, so the two cannot be told apart by
 * their picture.
 */
export const faRightLeftOutline: IconDefinition = { name: 'right-left', weight: 'outline', svg: rightLeft };
/**
 * The asset is arrows-clockwise, with an s, while the next icon uses arrow-clockwise. One letter
 * in the import path decides which is drawn. The rotate-pdf block uses this one.
 */
export const faRotateOutline: IconDefinition = { name: 'rotate', weight: 'outline', svg: rotate };
export const faRotateRightOutline: IconDefinition = { name: 'rotate-right', weight: 'outline', svg: rotateRight };
/**
 * Drawn from coins, so there is no sack in the picture.
 */
export const faSackDollarOutline: IconDefinition = { name: 'sack-dollar', weight: 'outline', svg: sackDollar };
export const faScaleBalancedOutline: IconDefinition = { name: 'scale-balanced', weight: 'outline', svg: scaleBalanced };
export const faScissorsOutline: IconDefinition = { name: 'scissors', weight: 'outline', svg: scissors };
/**
 * Drawn from shield-checkered and used for the protect category. The step spec expects the name
 * shield-halved for an unknown block of that category.
 */
export const faShieldHalvedOutline: IconDefinition = { name: 'shield-halved', weight: 'outline', svg: shieldHalved };
/**
 * Marks the watermark-pdf block.
 */
export const faStampOutline: IconDefinition = { name: 'stamp', weight: 'outline', svg: stamp };
export const faTableCellsOutline: IconDefinition = { name: 'table-cells', weight: 'outline', svg: tableCells };
/**
 * The name is plural but the asset is tag, a single one. It marks the set-pdf-properties block.
 */
export const faTagsOutline: IconDefinition = { name: 'tags', weight: 'outline', svg: tags };
/**
 * Marks delete-pages as a step; faTrashCan is the bold drawing for controls under the same name.
 */
export const faTrashCanOutline: IconDefinition = { name: 'trash-can', weight: 'outline', svg: trashCan };
/**
 * The asset is plain warning, which is the triangle; warning-circle belongs to
 * faCircleExclamationOutline.
 */
export const faTriangleExclamationOutline: IconDefinition = {
  name: 'triangle-exclamation',
  weight: 'outline',
  svg: triangleExclamation,
};
/**
 * Drawn from user-focus, a person inside a frame with no shield. It marks the extract-pii block.
 */
export const faUserShieldOutline: IconDefinition = { name: 'user-shield', weight: 'outline', svg: userShield };
export const faVaultOutline: IconDefinition = { name: 'vault', weight: 'outline', svg: vault };
/**
 * Drawn from magic-wand. The step spec expects this name for a curated template and forbids it for
 * the written ones, so it also tells the two kinds apart.
 */
export const faWandMagicSparklesOutline: IconDefinition = {
  name: 'wand-magic-sparkles',
  weight: 'outline',
  svg: wandMagicSparkles,
};
