import { mkdirSync } from 'node:fs';
import { expect, it } from 'vitest';
import { Drives } from './drives';
import { checkRunFolders } from './folder-checks';
import { withDriveAt } from '../testing/drive';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();

it('a folder is missing as long as its drive is, until somebody picks what is there instead', async () => {
  for (const folder of ['data', 'in', 'drive/results']) mkdirSync(at(folder), { recursive: true });
  let isMounted = true;
  const plain = withDriveAt(at('drive'), () => isMounted);
  /** As after a new launch. */
  const look = async (results: string) => {
    const { looks } = new Drives(at('data'), plain);
    const { source, destExists } = await checkRunFolders(looks, at(results), at(results));
    return [source.exists, destExists];
  };
  expect(await look('drive/results')).toEqual([true, true]);
  isMounted = false;
  expect([await look('drive/results'), await look('drive'), await look('in')]).toEqual([
    [false, false],
    [false, false],
    [true, true],
  ]);
  await new Drives(at('data'), plain).accept(at('drive'));
  expect(await look('drive/results')).toEqual([true, true]);
});
