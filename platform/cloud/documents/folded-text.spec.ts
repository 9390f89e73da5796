import { describe, expect, it } from 'vitest';
import { foldText } from './folded-text';

describe('searched text', () => {
  it.each([
    ['Jürgensen', 'JURGENSEN'],
    ['Süßmilch', 'SÜSSMILCH'],
    ['Barış Kınacı', 'BARIS KINACI'],
    ['Παπαϊωάννου', 'ΠΑΠΑΪΩΑΝΝΟΥ'],
    ['Королёв', 'КОРОЛЕВ'],
    ['القيسي', 'القيسى'],
    ['علی', 'عـلــيّ'],
    ['أحمد', 'احمد'],
    ['١٢٣', '123'],
    ['שלום', 'שָׁלוֹם'],
  ])('“%s” is the same as “%s”', (one, other) => expect(foldText(one)).toBe(foldText(other)));

  it.each([
    ['йод', 'иод'],
    ['が', 'か'],
    ['กำ', 'กา'],
  ])('“%s” is another word than “%s”', (one, other) => expect(foldText(one)).not.toBe(foldText(other)));
});
