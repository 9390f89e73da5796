import type { FigurePicture, PackedPicture } from './figure-pictures';
import type { Word } from '../reading/lines';
import type { TextBox } from './text-boxes';

/** A page as its texts and pictures of all else that it shows. */
export interface PackedPage {
  width: number;
  height: number;
  words: readonly Word[];
  boxes: readonly TextBox[];
  /** They can be moved. */
  pictures: readonly FigurePicture[];
  /** What lies behind everything else. */
  ground: { color: string } | PackedPicture;
}
