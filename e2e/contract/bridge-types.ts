import type { BridgeService } from '@orvend/bridge-data-access';
import type { AppWindow } from '@orvend/platform-desktop';
import * as z from 'zod';
import type { pushTo } from '../../host/window/push';
import type { RequestRegistry } from '../../host/requests/request-registry';
import type { ArgumentOf, SchemaOf } from '../../host/requests/argument';

// This file is only type-checked, never run. Each line below `@ts-expect-error` has to be a type error.

export function pageMistakes(bridge: BridgeService): void {
  // @ts-expect-error -- a misspelt field
  void bridge.invoke('file:move', { sourcePath: '/a.pdf', destinationPath: '/b.pdf' });
  // @ts-expect-error -- a misspelt optional field
  void bridge.invoke('api:call', { url: '/', method: 'GET', expectsBinary: true });
  // @ts-expect-error -- a missing field
  void bridge.invoke('watch:set-enabled', { id: 'w1' });
  // @ts-expect-error -- no argument where there must be one
  void bridge.invoke('local:cancel');
  // @ts-expect-error -- parameters of another operation
  void bridge.localCall({ requestId: '1', op: 'rotate', inputPaths: [], outputDir: '', params: { password: '' } });
  // @ts-expect-error -- an unknown kind
  void bridge.invoke('file:rename', '/a.pdf');
  // @ts-expect-error -- another answer than it gets
  void bridge.invoke('file:size', '/a.pdf').then((size: string) => size);
  // @ts-expect-error -- another message than the main process expects
  bridge.send('onboarding:step', '2');
  // @ts-expect-error -- another payload than is pushed
  bridge.on('run:open', (runId: number) => runId);
}

export function hostMistakes(registry: RequestRegistry, push: typeof pushTo, page: AppWindow): void {
  // @ts-expect-error -- an answer without a field that the page reads
  registry.handle('folder:scan', () => ({ exists: true, supported: 1 }));
  // @ts-expect-error -- the same, later
  registry.handle('app:version', () => Promise.resolve(1));
  // @ts-expect-error -- an unknown kind
  registry.on('settings:get', () => undefined);
  // @ts-expect-error -- a payload without a field that the page reads
  push(page, 'local:progress', { requestId: '1', current: 1 });
}

export const readerMistakes = [
  // @ts-expect-error -- a field of another type
  z.object({ id: z.string(), enabled: z.string() }) satisfies SchemaOf<ArgumentOf<'watch:set-enabled'>>,
  // @ts-expect-error -- an optional field that would be dropped in silence
  z.object({ folder: z.string() }) satisfies SchemaOf<ArgumentOf<'shell:show-in-folder'>>,
];
