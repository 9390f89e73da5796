/*
 * Tests how `Drives` tells a folder that is gone from one whose drive is missing. The first test
 * fakes a mount with a flag and asks through `checkRunFolders`, the second uses the real looks on
 * a folder named `gvfs`. Both depend on order: a look while the drive is there notes it, and only
 * then can its absence be noticed.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { expect, it } from 'vitest';
import { looksFromHere } from '../folder-looks';
import { DRIVE_MISSING, Drives } from './drives';
import { checkRunFolders } from './folder-checks';
import { withDriveAt } from '../testing/drive';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();

it('nobody can tell of a folder whose drive is missing, until somebody picks what is there instead', async () => {
  for (const folder of ['data', 'in', 'drive/results']) mkdirSync(at(folder), { recursive: true });
  let isMounted = true;
  const plain = withDriveAt(at('drive'), () => isMounted);
  /** As after a new launch. */
  const look = async (results: string) => {
    const { looks } = new Drives(at('data'), plain);
    const { source, destExists, isAway = false } = await checkRunFolders(looks, at(results), at(results));
    return [source.exists, destExists, isAway];
  };
  expect(await look('drive/results')).toEqual([true, true, false]);
  expect(await look('drive/gone')).toEqual([false, false, false]);
  isMounted = false;
  // `in` lies outside the drive, so the loss changes nothing there.
  expect([await look('drive/results'), await look('drive'), await look('drive/gone'), await look('in')]).toEqual([
    [false, false, true],
    [false, false, true],
    [false, false, true],
    [true, true, false],
  ]);
  // Takes the drive off the stored list. The next look reads that list anew and finds an ordinary
  // folder.
  await new Drives(at('data'), plain).accept(at('drive'));
  expect(await look('drive/results')).toEqual([true, true, false]);
});

it('a share in the network is a drive of its own, though GNOME shows all of them as one', async () => {
  mkdirSync(at('data'));
  mkdirSync(at('gvfs/share/in'), { recursive: true });
  const { looks } = new Drives(at('data'), looksFromHere);
  // Notes the share as a drive. Without this look nothing would be known, and the last one would
  // answer null instead of failing.
  await looks.entry(at('gvfs/share/in'));
  rmSync(at('gvfs/share/in'), { recursive: true });
  expect(await looks.entry(at('gvfs/share/in'))).toBeNull();
  rmSync(at('gvfs/share'), { recursive: true });
  await expect(looks.entry(at('gvfs/share/in'))).rejects.toMatchObject({ code: DRIVE_MISSING });
});
