import { Injectable, inject } from '@angular/core';
import type {
  LlmConnectionResult,
  LlmStreamEventPayload,
  LlmStreamRequest,
  LlmStreamResult,
} from '@orvend/bridge-contract';
import { BridgeService } from './bridge.service';

/** Sends requests to the assistant's service through the main process, which adds the access token. */
@Injectable({ providedIn: 'root' })
export class LlmBridgeService {
  private readonly bridge = inject(BridgeService);

  /** Calls `onEvent` for each event of this request, and resolves with its result. */
  async stream(request: LlmStreamRequest, onEvent: (event: LlmStreamEventPayload) => void): Promise<LlmStreamResult> {
    const unsubscribe = this.bridge.on('llm:stream-event', (event) => {
      if (event.requestId === request.requestId) onEvent(event);
    });
    try {
      return await this.bridge.invoke('llm:stream', request);
    } finally {
      unsubscribe();
    }
  }

  cancel(requestId: string): Promise<void> {
    return this.bridge.invoke('llm:cancel', requestId);
  }

  testConnection(): Promise<LlmConnectionResult> {
    return this.bridge.invoke('llm:test-connection');
  }
}
