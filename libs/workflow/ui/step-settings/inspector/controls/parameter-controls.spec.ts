import { MATERIAL_ANIMATIONS } from '@angular/material/core';
import { TestBed } from '@angular/core/testing';
import type { ApiParameter } from '@orvend/core-utils';
import { getBlockById } from '@orvend/core-utils';
import { render } from '../../../builder/testing/render';
import { CheckboxListParameterComponent } from './checkbox-list-parameter.component';
import { DropdownParameterComponent } from './dropdown-parameter.component';
import { IntegerParameterComponent } from './integer-parameter.component';
import { ParameterLabelComponent } from './parameter-label.component';
import { PasswordParameterComponent } from './password-parameter.component';
import { PiiTypeSelectorComponent } from './pii-type-selector.component';
import { VariableTextParameterComponent } from './variable-text-parameter.component';

const parameter = (type: ApiParameter['type'], details: Partial<ApiParameter> = {}): ApiParameter => ({
  name: 'it',
  label: 'Owner password',
  type,
  defaultValue: '',
  isHidden: false,
  ...details,
});

beforeEach(() => {
  TestBed.configureTestingModule({
    providers: [{ provide: MATERIAL_ANIMATIONS, useValue: { animationsDisabled: true } }],
  });
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      observe(): void {}
      disconnect(): void {}
    },
  );
});
afterEach(() => vi.unstubAllGlobals());

it.each([
  ['', 'copy', 'copy'],
  [' copy , print ', 'modify', 'copy,print,modify'],
  ['copy,print,modify', 'copy', 'print,modify'],
  ['print,legacy', 'copy', 'print,legacy,copy'],
  ['print', 'print', ''],
])('a check-box list holding "%s" reports, after a press on %s, "%s"', async (value, pressed, reported) => {
  const options = ['print', 'modify', 'copy'];
  const { all, events } = await render(CheckboxListParameterComponent, {
    parameter: parameter('checkboxList', { options }),
    value,
  });
  const boxes = all('input') as HTMLInputElement[];
  expect(options.filter((_, i) => boxes[i]?.checked)).toEqual(options.filter((option) => value.includes(option)));
  boxes[options.indexOf(pressed)]?.click();
  expect(events).toEqual([['valueChange', reported]]);
});

it('a drop-down shows its first option for a value that isn’t offered, and reports only what is picked', async () => {
  const { all, events, settled, texts } = await render(DropdownParameterComponent, {
    parameter: parameter('dropdown', { options: ['90', '180'], optionLabels: ['Right'] }),
    value: '45',
  });
  expect(texts('mat-select')).toEqual(['Right']);
  const pick = async (index: number) => {
    all('.mat-mdc-select-trigger')[0]?.click();
    await settled();
    document.querySelectorAll<HTMLElement>('mat-option')[index]?.click();
    await settled();
  };
  await pick(0);
  await pick(1);
  expect(events).toEqual([
    ['valueChange', '90'],
    ['valueChange', '180'],
  ]);
});

it('an integer box reads and reports whole numbers', async () => {
  const { all, events, set } = await render(IntegerParameterComponent, {
    parameter: parameter('integer'),
    value: '12abc',
  });
  const box = all('input')[0] as HTMLInputElement;
  expect([box.value, box.min]).toEqual(['12', '0']);
  for (const typed of ['', '-1', '2.5']) {
    box.value = typed;
    box.dispatchEvent(new Event('input'));
  }
  expect(events.map((event) => (event as string[])[1])).toEqual(['', '-1', '2']);
  expect(box.value).toBe('2');
  await set({ value: 'abc' });
  expect(box.value).toBe('');
});

it('masks a password until it is asked for', async () => {
  const { all, button, settled } = await render(PasswordParameterComponent, {
    parameter: parameter('password'),
    value: 'x',
  });
  const look = () => [(all('input')[0] as HTMLInputElement).type, all('button')[0]?.ariaPressed];
  expect(look()).toEqual(['password', 'false']);
  button('Show Owner password').click();
  await settled();
  expect(look()).toEqual(['text', 'true']);
  button('Hide Owner password').click();
  await settled();
  expect(look()).toEqual(['password', 'false']);
});

it('shows nothing of a password that nobody can open, until another one is typed', async () => {
  const { all, events } = await render(VariableTextParameterComponent, {
    parameter: parameter('password'),
    value: 'orvend-sealed-1:eA==',
  });
  const box = all('input')[0] as HTMLInputElement;
  expect([box.value, box.placeholder]).toEqual(['', 'Stored, but locked']);
  box.value = 'new';
  box.dispatchEvent(new Event('input'));
  expect(events).toEqual([['valueChange', 'new']]);
});

it('appends a column to a password that stays masked', async () => {
  const { all, button, events, settled } = await render(VariableTextParameterComponent, {
    parameter: parameter('password'),
    value: 'id-',
    columns: ['Client', 'Tax'],
  });
  const menu = button('Insert variable');
  menu.click();
  await settled();
  expect(menu.ariaExpanded).toBe('true');
  document.querySelector<HTMLElement>('[aria-label="Insert Tax variable"]')?.click();
  await settled();
  expect(events).toEqual([['valueChange', 'id-{{Tax}}']]);
  expect(menu.ariaExpanded).toBe('false');
  expect((all('input')[0] as HTMLInputElement).type).toBe('password');
});

it('chooses whole groups of personal information, and keeps what is folded away', async () => {
  const types = getBlockById('extract-pii').parameters[0];
  const { all, button, events, set } = await render(PiiTypeSelectorComponent, { parameter: types, value: '' });
  expect(all('.tick')).toHaveLength(43);
  const group = () => all('[aria-label="Select all Canadian IDs"]')[0] as HTMLInputElement;
  const pressGroup = async (value: string) => {
    await set({ value });
    const before = group().indeterminate ? 'mixed' : group().checked;
    group().click();
    return [before, (events.pop() as string[])[1]];
  };
  expect(await pressGroup('NAME')).toEqual([false, 'NAME,CA_SOCIAL_INSURANCE_NUMBER,CA_HEALTH_NUMBER']);
  expect(await pressGroup('CA_HEALTH_NUMBER,NAME')).toEqual([
    'mixed',
    'CA_HEALTH_NUMBER,NAME,CA_SOCIAL_INSURANCE_NUMBER',
  ]);
  expect(await pressGroup('CA_HEALTH_NUMBER,NAME,CA_SOCIAL_INSURANCE_NUMBER')).toEqual([true, 'NAME']);

  button('Canadian IDs').click();
  await set({});
  expect(all('.tick')).toHaveLength(41);
  expect(button('Canadian IDs').ariaExpanded).toBe('false');
  expect(events).toEqual([]);
});

it('explains a parameter only where there is something to explain', async () => {
  const { all, set } = await render(ParameterLabelComponent, { label: 'Order' });
  expect(all('[role=img]')).toHaveLength(0);
  await set({ description: 'Natural Sort keeps numbers in order.' });
  expect(all('[role=img]')[0]?.ariaLabel).toBe('Natural Sort keeps numbers in order.');
});
