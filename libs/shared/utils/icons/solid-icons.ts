import check from '@phosphor-icons/core/assets/bold/check-bold.svg' with { loader: 'text' };
import circleCheck from '@phosphor-icons/core/assets/fill/check-circle-fill.svg' with { loader: 'text' };
import circleExclamation from '@phosphor-icons/core/assets/fill/warning-circle-fill.svg' with { loader: 'text' };
import circleInfo from '@phosphor-icons/core/assets/fill/info-fill.svg' with { loader: 'text' };
import circlePlay from '@phosphor-icons/core/assets/fill/play-circle-fill.svg' with { loader: 'text' };
import circleXmark from '@phosphor-icons/core/assets/fill/x-circle-fill.svg' with { loader: 'text' };
import clockRotateLeft from '@phosphor-icons/core/assets/fill/clock-counter-clockwise-fill.svg' with { loader: 'text' };
import file from '@phosphor-icons/core/assets/fill/file-fill.svg' with { loader: 'text' };
import filePdf from '@phosphor-icons/core/assets/fill/file-pdf-fill.svg' with { loader: 'text' };
import folder from '@phosphor-icons/core/assets/fill/folder-fill.svg' with { loader: 'text' };
import folderOpen from '@phosphor-icons/core/assets/fill/folder-open-fill.svg' with { loader: 'text' };
import gear from '@phosphor-icons/core/assets/fill/gear-fill.svg' with { loader: 'text' };
import house from '@phosphor-icons/core/assets/fill/house-fill.svg' with { loader: 'text' };
import plus from '@phosphor-icons/core/assets/bold/plus-bold.svg' with { loader: 'text' };
import xmark from '@phosphor-icons/core/assets/bold/x-bold.svg' with { loader: 'text' };
import type { IconDefinition } from './svg-icon';

// For controls, and for the tone of a banner. Glyphs made of lines are bold: filled, they would be boxes.
export const faCheck: IconDefinition = { name: 'check', weight: 'solid', svg: check };
export const faCircleCheck: IconDefinition = { name: 'circle-check', weight: 'solid', svg: circleCheck };
export const faCircleExclamation: IconDefinition = {
  name: 'circle-exclamation',
  weight: 'solid',
  svg: circleExclamation,
};
export const faCircleInfo: IconDefinition = { name: 'circle-info', weight: 'solid', svg: circleInfo };
export const faCirclePlay: IconDefinition = { name: 'circle-play', weight: 'solid', svg: circlePlay };
export const faCircleXmark: IconDefinition = { name: 'circle-xmark', weight: 'solid', svg: circleXmark };
export const faClockRotateLeft: IconDefinition = { name: 'clock-rotate-left', weight: 'solid', svg: clockRotateLeft };
export const faFile: IconDefinition = { name: 'file', weight: 'solid', svg: file };
export const faFilePdf: IconDefinition = { name: 'file-pdf', weight: 'solid', svg: filePdf };
export const faFolder: IconDefinition = { name: 'folder', weight: 'solid', svg: folder };
export const faFolderOpen: IconDefinition = { name: 'folder-open', weight: 'solid', svg: folderOpen };
export const faGear: IconDefinition = { name: 'gear', weight: 'solid', svg: gear };
export const faHouse: IconDefinition = { name: 'house', weight: 'solid', svg: house };
export const faPlus: IconDefinition = { name: 'plus', weight: 'solid', svg: plus };
export const faXmark: IconDefinition = { name: 'xmark', weight: 'solid', svg: xmark };
