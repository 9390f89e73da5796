/*
 * Lets a template convert an icon definition through faToSvgIcon, with the default padding because
 * transform accepts none.
 */
import { Pipe } from '@angular/core';
import type { PipeTransform } from '@angular/core';
import { faToSvgIcon } from './svg-icon';
import type { IconDefinition, SvgIcon } from './svg-icon';

@Pipe({ name: 'faToSvgIcon' })
export class FaToSvgIconPipe implements PipeTransform {
  transform(icon: IconDefinition): SvgIcon {
    return faToSvgIcon(icon);
  }
}
