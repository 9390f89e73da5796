import type { Desktop } from '@orvend/platform-desktop';
import { defaultDiagnosticsFileName, writeDiagnostics } from './diagnostics';
import type { LocalPdfEngine } from '../local-engine';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import type { RequestRegistry } from './request-registry';
import type { SettingsStore } from '../settings-store';

const FILTERS = [
  { name: 'Text Files', extensions: ['txt'] },
  { name: 'All Files', extensions: ['*'] },
];

/** The answer null means that the person has cancelled, so a failed export must fail the request. */
export function registerDiagnosticsHandlers(
  registry: RequestRegistry,
  desktop: Pick<Desktop, 'pickSaveTarget' | 'pageEngine'>,
  settings: SettingsStore,
  engine: Pick<LocalPdfEngine, 'status' | 'diagnostics'>,
): void {
  registry.handle('diagnostics:export', async (_, page) => {
    let saved: string | null;
    try {
      const target = await desktop.pickSaveTarget(page, defaultDiagnosticsFileName(), FILTERS);
      if (!target) return null;
      // Starts an engine that hasn't run yet, so that the report knows its version and health.
      await engine.status().catch(() => undefined);
      saved = await writeDiagnostics(settings, target, engine.diagnostics(), await desktop.pageEngine());
    } catch (error) {
      logger.error('diagnostics:export failed', { error: redactedMessage(error) });
      throw error;
    }
    if (!saved) throw new Error('The file could not be written.');
    return saved;
  });
}
