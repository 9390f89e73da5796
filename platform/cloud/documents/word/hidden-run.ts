import { BuilderElement, TextRun } from 'docx';
import type { XmlComponent } from 'docx';

/** Nearly nothing of it can be seen: LibreOffice shows what is wholly transparent. */
const TRANSPARENT = '99000';

const element = (name: string, val?: string, ...children: XmlComponent[]): XmlComponent =>
  new BuilderElement({ name, ...(val && { attributes: { val: { key: 'w14:val', value: val } } }), children });

/** Text over a picture that shows it: nobody sees it, but it can be found, selected and copied. */
export class HiddenRun extends TextRun {
  constructor(options: ConstructorParameters<typeof TextRun>[0]) {
    super(options);
    const color = element('w14:srgbClr', '000000', element('w14:alpha', TRANSPARENT));
    this.properties.push(element('w14:textFill', undefined, element('w14:solidFill', undefined, color)));
  }
}
