import { getBlockById } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { PERSONAL_DATA } from '../testing/personal-data-samples';
import { EnglishWords } from './english-words';
import { PersonalDataFinder } from './personal-data';

const words = await EnglishWords.load();
const found = (text: string): string[] =>
  new PersonalDataFinder(words).find(text).map(({ type, from, to }) => `${type} ${text.slice(from, to)}`);

describe('personal data', () => {
  it('is found in every kind of the catalogue', () => {
    const groups = getBlockById('extract-pii').parameters[0]?.piiGroups ?? [];
    expect(Object.keys(PERSONAL_DATA).sort()).toEqual(groups.flatMap((group) => group.types).sort());
    const missing = Object.entries(PERSONAL_DATA).filter(([type, sample]) => {
      const [before = '', value = '', after = ''] = sample.split('=');
      return !found(before + value + after).includes(`${type} ${value}`);
    });
    expect(missing).toEqual([]);
  });

  it('is told from numbers and words that look like it', () => {
    const text = `Order 4111 1111 1111 1112 of 60-16-13, version 1.2.3, IBAN DE00 3704 0044 0532 0130 00, paragraph 2019-2021.
The Annual Report names George Washington University on page (2015) 248-254, 5 minutes down the road.`;
    expect(found(text)).toEqual([]);
  });

  it('is told from places and things that English names between commas and behind colons', () => {
    expect(found('We have offices in Boston, New York, and Chicago. Our service, Data Recovery, is new.')).toEqual([]);
    expect(found('My brother, Emre Yılmaz, signed the lease.')).toEqual(['NAME Emre Yılmaz']);
  });

  it('doesn’t end within a word', () => {
    expect(found('In 12 Neue Stärken und 10 Alte Rößle')).toEqual([]);
  });

  it('is found right behind something that looks like its beginning', () => {
    const accounts = ['DE89 3704 0044 0532 0130 00', 'GB29NWBK60161331926819', 'DE89370400440532013000'];
    const text = `VAT DE123456789 IBAN ${accounts.join('\n')}`;
    expect(found(text).filter((entry) => entry.startsWith('IBAN'))).toEqual(accounts.map((entry) => `IBAN ${entry}`));
  });

  it('makes a family name known that later stands alone', () => {
    expect(found('We met Sophie Laurent. Then Laurent left.')).toEqual(['NAME Sophie Laurent', 'NAME Laurent']);
    const text = `We thank Susan McDonald, Sean O'Brien and Anna Smith-Jones for the report of Ms Müller-Übermann.
      McDonald, O'Brien, Smith-Jones and Müller-Übermann left in the evening.`;
    const alone = ['McDonald', "O'Brien", 'Smith-Jones', 'Müller-Übermann'];
    expect(found(text)).toEqual(expect.arrayContaining(alone.map((name) => `NAME ${name}`)));
    const finder = new PersonalDataFinder(words);
    const pages = ['Then Laurent left.', 'We met Sophie Laurent and Ngozi Okafor.', 'an okafor'];
    for (const page of pages) finder.find(page);
    expect(finder.familyNames(pages)).toEqual(['Laurent']);
  });

  it('takes no common word for a family name, and no bracket for a part of one', () => {
    const text = `The Keogh Plan covers all. Oscar Plan members, see page 4. The Plan ends in May; Plan rules hold.
      Under Debian and Multidisk Devices, Devices work. We met Klaus Nüßlein (Vorsitz und Leitung.`;
    const alone = found(text).filter((entry) => /^NAME \S+$/.test(entry));
    expect(alone).toEqual([]);
  });

  it.each([
    ['Sehr geehrter Herr Dr. =Özdemir=, Ihre Frau, =Swantje Özdemir=, hat angerufen.'],
    ['=Jürgen Krause=\nLindenstraße 14\n50667 Köln\n\nKündigung\n\nMit freundlichen Grüßen\n\n=Jürgen Krause='],
    ['Nachname: =Yılmaz=\nVorname: =Emre=\nEhegatte: =Yılmaz, Ayşe=\nOrt: Köln'],
    [
      'Je soussigné, =Gérard MORVAN=, certifie que Mme =Solène Kerbrat= est employée par la Banque Postale et que le contrat a été signé par =Nadège Boucher=.',
    ],
    ['À l’attention de M. =Thierry Vasseur=\nService Clients\nNom et prénom du garant : =Farid Benkacem='],
    [
      'Estimada Sra. =Cifuentes=:\nEl contrato fue firmado por mi hermano, =Xabier Etxeberria=, en el Banco Santander.\nAtentamente,\n\n=Íñigo Lasa=',
    ],
    ['Herr =Bäumer= eröffnet die Sitzung, Verwalter =Bäumer= berichtet. Herr =Koch= bestellt den Koch.'],
    ['Hiermit bevollmächtige ich meinen Sohn =Jens Wirth= gegenüber der Deutschen Post.'],
    ['Arrendador: =Anselmo Quiroga Vidal=\nFdo.: =Anselmo Quiroga='],
  ])('finds those who are named in “%s”, and nothing else', (sample) => {
    const parts = sample.split('=');
    const names = new Set(parts.filter((_, index) => index % 2 === 1));
    const isTitle = /^(?:Herr|Dr|Mme|Sra)$/;
    const marked = found(parts.join('')).flatMap(
      (entry) => /^NAME (?:(?:Herr|Dr|Mme|Sra)\.? )*(.*)$/su.exec(entry)?.[1] ?? [],
    );
    expect(new Set(marked.filter((name) => !isTitle.test(name)))).toEqual(names);
  });

  it.each([
    ['Call =(870)-931-0505= now'],
    ['Tél : =01 71 19 42 80='],
    ['N° de téléphone : =06.12.34.56.78='],
    ['Telefon: =030 / 12 34 56 78='],
    ['Ph: =01-49933290='],
    ['Téléphone / Mail : =06 12 34 56 78='],
    ['Tel. =069 / 123 45 67=, 60311 Frankfurt'],
    ['Fax (privat): =(0 61 31) / 98 76 - 0= · 55116 Mainz'],
  ])('finds the phone number in “%s”', (sample) => {
    const [before = '', value = '', after = ''] = sample.split('=');
    expect(found(before + value + after)).toContain(`PHONE ${value}`);
  });

  it('finds an e-mail address that goes on in the next line', () => {
    expect(found('To ada@mail.example. Or to bob@long-name. example')).toEqual([
      'EMAIL ada@mail.example',
      'EMAIL bob@long-name.',
    ]);
  });

  it('takes the words above a value for its label', () => {
    const names = ['Employee'];
    const finder = new PersonalDataFinder(words);
    expect(finder.find('Okafor', () => names)).toEqual([{ type: 'NAME', from: 0, to: 6 }]);
    expect(finder.find('Landlord', () => names)).toEqual([]);
    expect(finder.find('512345678', () => ['498765432', 'Passport number'])).toMatchObject([
      { type: 'PASSPORT_NUMBER' },
    ]);
  });
});
