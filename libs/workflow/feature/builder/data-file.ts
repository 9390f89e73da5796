/*
 * Keeps the facts about the open workflow's data file up to date. An effect follows the opened
 * workflow and the chosen path, clears the old facts and starts a read, whose result lands in the
 * shared facts signal. Reads can overlap, so each takes a number and only the latest may store its
 * result.
 */
import { Injectable, computed, effect, inject, untracked } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import { ApiFamily, getFileName } from '@orvend/core-utils';
import { readDataFile } from '@orvend/workflow-data-access';
import { OpenWorkflow } from './open-workflow';
import type { DataFileFacts } from './workflow-facts';
import { WorkflowFacts } from './workflow-facts';

/** Reads the file that the open workflow takes its data from, once for each choice. */
@Injectable()
export class DataFile {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly bridge = inject(BridgeService);

  private readonly path = computed(() => {
    const step = this.workflow.steps().find(({ block }) => block?.family === ApiFamily.DATA);
    return step?.parameterValues['dataSourcePath'] ?? '';
  });
  private lastRead = 0;

  constructor() {
    effect(() => {
      // Read only to depend on it: opening a workflow again reads its file again, even when the
      // path is the same.
      this.workflow.opening();
      this.path();
      untracked(() => {
        this.facts.dataFile.set({});
        void this.read();
      });
    });
  }

  /** Reads an unreadable file again, since it may have been repaired in another application. */
  retry(): void {
    if (this.facts.dataFile().unreadable) void this.read();
  }

  private async read(): Promise<void> {
    // Counted before the check for an empty path, so that removing the file also overtakes a read
    // that is still under way.
    const read = ++this.lastRead;
    const path = this.path();
    if (!path) return;
    const found = await this.look(path);
    if (read === this.lastRead) this.facts.dataFile.set(found);
  }

  private async look(filePath: string): Promise<DataFileFacts> {
    const fileName = getFileName(filePath);
    const data = await readDataFile(this.bridge, filePath);
    if (!data) return { unreadable: fileName };
    const { columns, rows, hasHeaders } = data;
    const values = rows.map(({ variables }) => variables);
    // Without rows both fields are set: the columns can still be shown, and a retry stays
    // possible.
    return {
      preview: { columns, rows: values, totalRowCount: rows.length, hasHeaders, fileName },
      ...(rows.length === 0 && { unreadable: fileName }),
    };
  }
}
