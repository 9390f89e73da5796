import { Injectable, inject } from '@angular/core';
import type {
  LlmConnectionResult,
  LlmStreamEventPayload,
  LlmStreamRequest,
  LlmStreamResult,
} from '@orvend/bridge-contract';
import { BridgeService } from './bridge.service';

/** The assistant's requests to its service, which the main process sends with the person's sign-in. */
@Injectable({ providedIn: 'root' })
export class LlmBridgeService {
  private readonly bridge = inject(BridgeService);

  /** Passes on the events of this request alone, until its result is there. */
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
