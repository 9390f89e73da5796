/*
 * Judges the settings of a watermark step and returns its findings in a fixed order, with
 * undefined in the place of those that don't apply. The accepted image formats come from the
 * block's own file filters, so this check and the file picker can't drift apart. A missing image
 * or file is an error, an odd format or a missing bounding box only a warning.
 */
import { extensionOf, getBlockByMethod } from '@orvend/core-utils';
import { isBlank } from '../step-values';
import type { Finding, JudgedStep } from './rule';
import { error, warning } from './rule';

export function validateWatermark({ step, context }: JudgedStep): (Finding | undefined)[] {
  const values = step.parameterValues;
  const path = values['secondFilePath'] ?? '';
  // A blank path gives the missing-image error alone: the checks of format and existence both ask
  // for this first.
  const hasImage = !isBlank(values, 'secondFilePath');
  // Empty when the block, its parameter or the filters aren't found; the format warning is then
  // skipped instead of shown for each image.
  const accepted = acceptedExtensions();
  const extension = extensionOf(path);
  return [
    error(!hasImage, 'Watermark needs an image file.'),
    warning(
      hasImage && accepted.length > 0 && !accepted.includes(extension),
      `Watermark image "${extension}" may not be a supported image format.`,
    ),
    error(hasImage && context.fileExists?.(path) === false, 'Watermark image file was not found.'),
    warning(isBlank(values, 'boundingBox'), 'Watermark has no bounding box — placement may be unpredictable.'),
  ];
}

/** What the picker for the image offers. */
function acceptedExtensions(): string[] {
  const image = getBlockByMethod('watermark')?.parameters.find(({ name }) => name === 'secondFilePath');
  // Lower case with a leading dot, the form that extensionOf is compared in: a filter entry "PNG"
  // becomes ".png".
  return (image?.fileFilters ?? []).flatMap(({ extensions }) => extensions.map((name) => `.${name.toLowerCase()}`));
}
