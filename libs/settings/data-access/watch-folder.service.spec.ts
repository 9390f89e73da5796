import { TestBed } from '@angular/core/testing';
import type { WatchTriggeredEvent } from '@orvend/bridge-contract';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { MainProcess } from '../../bridge/data-access/testing/main-process';
import { WatchFolderService } from './watch-folder.service';

const arrived = (...files: string[]): WatchTriggeredEvent => ({
  configId: 'w1',
  watchPath: '/in',
  workflowId: 'w1',
  workflowName: 'Invoices',
  destPath: '/out',
  files,
});

describe('WatchFolderService', () => {
  let main: MainProcess;
  let service: WatchFolderService;
  beforeEach(() => {
    main = new MainProcess();
    service = TestBed.inject(WatchFolderService);
  });

  it('keeps what arrives before the first listener, then hands everything to each', () => {
    main.push('watch:triggered', arrived('/in/a.pdf'));
    const first = vi.fn();
    const second = vi.fn();
    const removeFirst = service.onTriggered(first);
    service.onTriggered(second);
    expect(first.mock.calls).toEqual([[arrived('/in/a.pdf')]]);

    main.push('watch:triggered', arrived('/in/b.pdf'));
    removeFirst();
    main.push('watch:triggered', arrived('/in/c.pdf'));
    expect(first).toHaveBeenCalledTimes(2);
    expect(second.mock.calls).toEqual([[arrived('/in/b.pdf')], [arrived('/in/c.pdf')]]);
  });

  it('reads missing answers as nothing', async () => {
    const config = { ...arrived(), id: 'w1', enabled: true, debounceMs: 3000, createdAt: '' };
    expect(await service.save(config)).toBe('not-requested');
    expect(await service.catchup()).toEqual([]);
    expect(main.sent('watch:save')).toEqual([config]);
  });
});
