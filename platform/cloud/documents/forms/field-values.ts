import {
  PDFCheckBox,
  PDFDropdown,
  PDFHexString,
  PDFName,
  PDFOptionList,
  PDFRadioGroup,
  PDFRawStream,
  PDFSignature,
  PDFString,
  PDFTextField,
  decodePDFRawStream,
} from '@cantoo/pdf-lib';
import type { PDFDict, PDFField, PDFObject } from '@cantoo/pdf-lib';

export interface FieldValue {
  type: string;
  value: unknown;
  options?: string[];
}

/** What a field shows, in the words that the person reads on the page. */
export function readField(field: PDFField): FieldValue {
  if (field instanceof PDFRadioGroup || field instanceof PDFCheckBox) return readBoxes(field);
  if (field instanceof PDFDropdown || field instanceof PDFOptionList) {
    const options = field.acroField.getOptions();
    const shown = new Map(options.map(({ value, display }) => [value.decodeText(), display.decodeText()]));
    const values = field.acroField.getValues().map((value) => value.decodeText());
    const chosen = values.filter(Boolean).map((value) => shown.get(value) ?? value);
    const isDropdown = field instanceof PDFDropdown;
    return {
      type: isDropdown ? 'dropdown' : 'list',
      value: isDropdown ? (chosen[0] ?? null) : chosen,
      options: options.map(({ display }) => display.decodeText()),
    };
  }
  const value = inherited(field.acroField.dict, 'V');
  if (field instanceof PDFSignature) return { type: 'signature', value: value !== undefined };
  if (field instanceof PDFTextField) return { type: 'text', value: textOf(value)?.replace(/\r\n?/g, '\n') ?? null };
  return { type: 'button', value: null };
}

/** Boxes of one name that stand for different things are a choice, also where they are drawn as check boxes. */
function readBoxes(field: PDFRadioGroup | PDFCheckBox): FieldValue {
  const names = field.acroField.getExportValues()?.map((name) => name.decodeText());
  const value = inherited(field.acroField.dict, 'V');
  const boxes = field.acroField.getWidgets().map((widget, index) => {
    const own = widget.getOnValue();
    // Where a box doesn't say what it shows, that is its field's value.
    const state = widget.getAppearanceState() ?? (own === value ? own : undefined);
    return {
      name: names?.[index] ?? (own ? sayingOf(own) : ''),
      isOn: state !== undefined && state !== PDFName.of('Off'),
    };
  });
  const options = [...new Set(boxes.map(({ name }) => name))];
  const chosen = boxes.find(({ isOn }) => isOn);
  if (field instanceof PDFCheckBox && options.length < 2) return { type: 'checkbox', value: chosen !== undefined };
  return { type: 'radio', value: chosen?.name ?? null, options };
}

/** Programs write such names in either encoding. */
export function sayingOf(name: PDFName): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(name.asBytes());
  } catch {
    return name.decodeText();
  }
}

/** Looks an entry up in a field and its parents, since the library fails on rich text and on inherited values. */
function inherited(dict: PDFDict, key: string): PDFObject | undefined {
  const parent = dict.lookup(PDFName.of('Parent'));
  return dict.lookup(PDFName.of(key)) ?? (parent && 'lookup' in parent ? inherited(parent as PDFDict, key) : undefined);
}

export function textOf(value: PDFObject | undefined): string | undefined {
  if (value instanceof PDFString || value instanceof PDFHexString) return value.decodeText();
  if (value instanceof PDFRawStream) return new TextDecoder().decode(decodePDFRawStream(value).decode());
  return undefined;
}
