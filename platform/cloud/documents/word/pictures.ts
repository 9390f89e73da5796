import { HorizontalPositionRelativeFrom, ImageRun, TextWrappingType, VerticalPositionRelativeFrom } from 'docx';
import type { IFloating } from 'docx';
import { withoutControls } from '../markup-text';
import type { FigurePicture } from '../placed/figure-pictures';
import { heightOf, widthOf } from '../area';
import type { Area } from '../area';
import { EMUS, PIXELS } from './word-text';

/** A place on the page that text neither moves nor flows around; what is higher lies above the others. */
export const onPage = ({ x0, y0 }: Area, zIndex: number, behindDocument = false): IFloating => ({
  horizontalPosition: { relative: HorizontalPositionRelativeFrom.PAGE, offset: Math.round(x0 * EMUS) },
  verticalPosition: { relative: VerticalPositionRelativeFrom.PAGE, offset: Math.round(y0 * EMUS) },
  wrap: { type: TextWrappingType.NONE },
  behindDocument,
  zIndex,
});

/** Its words can be found and read aloud, though nobody can change them. */
export const pictureRun = ({ type, data, ...area }: FigurePicture, words: string, floating?: IFloating): ImageRun =>
  new ImageRun({
    ...{ type, data },
    transformation: { width: widthOf(area) * PIXELS, height: heightOf(area) * PIXELS },
    altText: { name: 'Picture', description: withoutControls(words) },
    ...(floating && { floating }),
  });
