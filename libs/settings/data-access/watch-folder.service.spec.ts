/*
 * Checks that an absent answer becomes a usable value, so callers of `save` and `catchup` need no
 * null checks.
 */
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { MainProcess } from '../../bridge/data-access/testing/main-process';
import { WatchFolderService } from './watch-folder.service';

it('reads missing answers as nothing', async () => {
  const main = new MainProcess();
  const service = TestBed.inject(WatchFolderService);
  const folders = { watchPath: '/in', destPath: '/out' };
  const config = {
    id: 'w',
    workflowId: 'w',
    workflowName: 'W',
    ...folders,
    enabled: true,
    debounceMs: 1,
    createdAt: '',
  };
  // `MainProcess` was given no answers, so the fallbacks in the service supply both results.
  expect(await service.save(config)).toBe('not-requested');
  expect(await service.catchup()).toEqual([]);
  expect(main.sent('watch:save')).toEqual([config]);
});
