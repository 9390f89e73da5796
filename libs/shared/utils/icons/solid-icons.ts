/*
 * Turns bold and filled Phosphor files into IconDefinitions for controls. The weight field says
 * solid for both asset folders, so it tells the role of an icon and not which drawing was taken;
 * the import path shows that. Several names, such as clock, file-pdf and trash-can, also exist
 * among the outline icons, which is why the constants there end in Outline. As with those, the
 * text loader supplies the SVG markup as a string for faToSvgIcon to read.
 */
import arrowDown from '@phosphor-icons/core/assets/bold/arrow-down-bold.svg' with { loader: 'text' };
import arrowUp from '@phosphor-icons/core/assets/bold/arrow-up-bold.svg' with { loader: 'text' };
import arrowUpFromBracket from '@phosphor-icons/core/assets/bold/export-bold.svg' with { loader: 'text' };
import arrowUpRightFromSquare from '@phosphor-icons/core/assets/bold/arrow-square-out-bold.svg' with { loader: 'text' };
import check from '@phosphor-icons/core/assets/bold/check-bold.svg' with { loader: 'text' };
import chevronDown from '@phosphor-icons/core/assets/bold/caret-down-bold.svg' with { loader: 'text' };
import chevronRight from '@phosphor-icons/core/assets/bold/caret-right-bold.svg' with { loader: 'text' };
import chevronUp from '@phosphor-icons/core/assets/bold/caret-up-bold.svg' with { loader: 'text' };
import circleCheck from '@phosphor-icons/core/assets/fill/check-circle-fill.svg' with { loader: 'text' };
import circleExclamation from '@phosphor-icons/core/assets/fill/warning-circle-fill.svg' with { loader: 'text' };
import circleInfo from '@phosphor-icons/core/assets/fill/info-fill.svg' with { loader: 'text' };
import circlePlay from '@phosphor-icons/core/assets/fill/play-circle-fill.svg' with { loader: 'text' };
import circleXmark from '@phosphor-icons/core/assets/fill/x-circle-fill.svg' with { loader: 'text' };
import clock from '@phosphor-icons/core/assets/fill/clock-fill.svg' with { loader: 'text' };
import clockRotateLeft from '@phosphor-icons/core/assets/bold/clock-counter-clockwise-bold.svg' with { loader: 'text' };
import code from '@phosphor-icons/core/assets/bold/code-bold.svg' with { loader: 'text' };
import ellipsis from '@phosphor-icons/core/assets/bold/dots-three-bold.svg' with { loader: 'text' };
import ellipsisVertical from '@phosphor-icons/core/assets/bold/dots-three-vertical-bold.svg' with { loader: 'text' };
import expand from '@phosphor-icons/core/assets/bold/arrows-out-simple-bold.svg' with { loader: 'text' };
import eye from '@phosphor-icons/core/assets/bold/eye-bold.svg' with { loader: 'text' };
import eyeSlash from '@phosphor-icons/core/assets/bold/eye-slash-bold.svg' with { loader: 'text' };
import file from '@phosphor-icons/core/assets/bold/file-bold.svg' with { loader: 'text' };
import filePdf from '@phosphor-icons/core/assets/bold/file-pdf-bold.svg' with { loader: 'text' };
import folder from '@phosphor-icons/core/assets/bold/folder-bold.svg' with { loader: 'text' };
import folderOpen from '@phosphor-icons/core/assets/bold/folder-open-bold.svg' with { loader: 'text' };
import gear from '@phosphor-icons/core/assets/fill/gear-fill.svg' with { loader: 'text' };
import grip from '@phosphor-icons/core/assets/bold/dots-six-vertical-bold.svg' with { loader: 'text' };
import house from '@phosphor-icons/core/assets/fill/house-fill.svg' with { loader: 'text' };
import pen from '@phosphor-icons/core/assets/bold/pencil-simple-bold.svg' with { loader: 'text' };
import play from '@phosphor-icons/core/assets/fill/play-fill.svg' with { loader: 'text' };
import plus from '@phosphor-icons/core/assets/bold/plus-bold.svg' with { loader: 'text' };
import stop from '@phosphor-icons/core/assets/fill/stop-fill.svg' with { loader: 'text' };
import trashCan from '@phosphor-icons/core/assets/bold/trash-bold.svg' with { loader: 'text' };
import triangleExclamation from '@phosphor-icons/core/assets/fill/warning-fill.svg' with { loader: 'text' };
import xmark from '@phosphor-icons/core/assets/bold/x-bold.svg' with { loader: 'text' };
import type { IconDefinition } from './svg-icon';

// Solid icons are used in controls and banners. Icons made of lines are drawn bold, since filled they would be boxes.
export const faArrowDown: IconDefinition = { name: 'arrow-down', weight: 'solid', svg: arrowDown };
export const faArrowUp: IconDefinition = { name: 'arrow-up', weight: 'solid', svg: arrowUp };
/**
 * Drawn from export-bold, an arrow leaving an open tray.
 */
export const faArrowUpFromBracket: IconDefinition = {
  name: 'arrow-up-from-bracket',
  weight: 'solid',
  svg: arrowUpFromBracket,
};
/**
 * Drawn from arrow-square-out-bold. It differs from the icon above in that its arrow points to the
 * upper right and leaves a square.
 */
export const faArrowUpRightFromSquare: IconDefinition = {
  name: 'arrow-up-right-from-square',
  weight: 'solid',
  svg: arrowUpRightFromSquare,
};
export const faCheck: IconDefinition = { name: 'check', weight: 'solid', svg: check };
/**
 * The icon set calls chevrons carets, so the three chevrons come from caret-down, caret-right and
 * caret-up. There is no chevron to the left here.
 */
export const faChevronDown: IconDefinition = { name: 'chevron-down', weight: 'solid', svg: chevronDown };
export const faChevronRight: IconDefinition = { name: 'chevron-right', weight: 'solid', svg: chevronRight };
export const faChevronUp: IconDefinition = { name: 'chevron-up', weight: 'solid', svg: chevronUp };
/**
 * Taken from the fill folder: the disc is solid and the check mark is left open in it, while the
 * bare faCheck is a bold line.
 */
export const faCircleCheck: IconDefinition = { name: 'circle-check', weight: 'solid', svg: circleCheck };
/**
 * The filled warning-circle. faTriangleExclamation is the filled triangle, so the two stay
 * distinct in shape as well as in name.
 */
export const faCircleExclamation: IconDefinition = {
  name: 'circle-exclamation',
  weight: 'solid',
  svg: circleExclamation,
};
export const faCircleInfo: IconDefinition = { name: 'circle-info', weight: 'solid', svg: circleInfo };
/**
 * A play sign inside a filled disc; faPlay is the filled triangle without the disc.
 */
export const faCirclePlay: IconDefinition = { name: 'circle-play', weight: 'solid', svg: circlePlay };
export const faCircleXmark: IconDefinition = { name: 'circle-xmark', weight: 'solid', svg: circleXmark };
/**
 * Uses the filled clock, whereas faClockRotateLeft below uses a bold line drawing, though both
 * have the weight solid.
 */
export const faClock: IconDefinition = { name: 'clock', weight: 'solid', svg: clock };
export const faClockRotateLeft: IconDefinition = { name: 'clock-rotate-left', weight: 'solid', svg: clockRotateLeft };
export const faCode: IconDefinition = { name: 'code', weight: 'solid', svg: code };
/**
 * Drawn from dots-three-bold, the horizontal row; faEllipsisVertical is the same row upright.
 */
export const faEllipsis: IconDefinition = { name: 'ellipsis', weight: 'solid', svg: ellipsis };
export const faEllipsisVertical: IconDefinition = { name: 'ellipsis-vertical', weight: 'solid', svg: ellipsisVertical };
/**
 * Drawn from arrows-out-simple-bold, so the picture consists of arrows pointing outwards.
 */
export const faExpand: IconDefinition = { name: 'expand', weight: 'solid', svg: expand };
export const faEye: IconDefinition = { name: 'eye', weight: 'solid', svg: eye };
/**
 * Shares its name with the outline icon for redacting. Here it pairs with faEye, and both come
 * from the bold folder so that they match when one replaces the other.
 */
export const faEyeSlash: IconDefinition = { name: 'eye-slash', weight: 'solid', svg: eyeSlash };
/**
 * The file and folder icons are bold outlines and not filled shapes, following the rule at the top
 * of the list.
 */
export const faFile: IconDefinition = { name: 'file', weight: 'solid', svg: file };
export const faFilePdf: IconDefinition = { name: 'file-pdf', weight: 'solid', svg: filePdf };
export const faFolder: IconDefinition = { name: 'folder', weight: 'solid', svg: folder };
export const faFolderOpen: IconDefinition = { name: 'folder-open', weight: 'solid', svg: folderOpen };
/**
 * One of the filled shapes, as are the house, play and stop icons below; the pen, plus and cross
 * between them are bold lines.
 */
export const faGear: IconDefinition = { name: 'gear', weight: 'solid', svg: gear };
/**
 * Drawn from dots-six-vertical-bold. The import is called grip, but the constant and the name say
 * grip-vertical.
 */
export const faGripVertical: IconDefinition = { name: 'grip-vertical', weight: 'solid', svg: grip };
export const faHouse: IconDefinition = { name: 'house', weight: 'solid', svg: house };
/**
 * Drawn from pencil-simple-bold; the icon set's own file name does not contain the word pen by
 * itself.
 */
export const faPen: IconDefinition = { name: 'pen', weight: 'solid', svg: pen };
export const faPlay: IconDefinition = { name: 'play', weight: 'solid', svg: play };
export const faPlus: IconDefinition = { name: 'plus', weight: 'solid', svg: plus };
export const faStop: IconDefinition = { name: 'stop', weight: 'solid', svg: stop };
/**
 * The bold counterpart of faTrashCanOutline, which marks the delete-pages step.
 */
export const faTrashCan: IconDefinition = { name: 'trash-can', weight: 'solid', svg: trashCan };
/**
 * Drawn from warning-fill, the same shape as faTriangleExclamationOutline but filled.
 */
export const faTriangleExclamation: IconDefinition = {
  name: 'triangle-exclamation',
  weight: 'solid',
  svg: triangleExclamation,
};
/**
 * The bare cross from x-bold, without a disc; faCircleXmark has one.
 */
export const faXmark: IconDefinition = { name: 'xmark', weight: 'solid', svg: xmark };
