import type { BridgeService } from '@orvend/bridge-data-access';
import type { ParsedDataSource } from '@orvend/workflow-utils';
import { parseDataSource } from '@orvend/workflow-utils';

/** What a workflow takes its data from; undefined when nothing in the file can be read. */
export async function readDataFile(bridge: BridgeService, path: string): Promise<ParsedDataSource | undefined> {
  try {
    const content = await bridge.invoke('file:read-text', path);
    return content === null ? undefined : parseDataSource(content, path);
  } catch {
    return undefined;
  }
}
