/*
 * Turns the rows of a data file into documents, in two stages that share a `DataSource`.
 * `importData` reads and parses the file between the step's start and completion events, keeps the
 * rows that the request asks for and settles the naming template. `fanOut` then takes that result
 * and makes a tracker for each row, all reading the template's current path but carrying their own
 * variables, name and source row.
 */
import type { DataRowSource } from '@orvend/bridge-contract';
import { RunEventType } from '@orvend/core-utils';
import type { DataRow } from './data-source';
import { parseDataSource } from './data-source';
import { resolveOutputBaseName, resolveWithCollisionSuffix } from './result-names';
import { FileTracker } from './file-tracker';
import type { Run, RunStep } from './run';
import { eventFields } from './run';

interface PlacedRow extends DataRow {
  readonly place: DataRowSource;
}

/** What a workflow makes a document of, for each row of a data file. */
export interface DataSource {
  readonly rows: readonly PlacedRow[];
  readonly namingTemplate: string;
}

/** Carries out the Import data step. Without a data file the run goes on over the documents themselves. */
export async function importData(run: Run, step: RunStep): Promise<DataSource | undefined> {
  const { dataSourcePath, namingTemplate } = step.parameterValues;
  const fields = eventFields(step, 0);
  run.emit({ type: RunEventType.STEP_STARTED, ...fields });
  const rows = dataSourcePath ? await readRows(run, dataSourcePath) : undefined;
  run.emit({ type: RunEventType.STEP_COMPLETED, ...fields, outputBytes: null });
  const wanted = run.request.dataRows && new Set(run.request.dataRows);
  // Selects by position in the whole file, so order and repeats in the request don't matter: [4,
  // 1, 1] gives row 1, then row 4, and an index past the end gives nothing.
  const taken = wanted ? rows?.filter(({ place }) => wanted.has(place.row)) : rows;
  // An empty list is still a data source and makes no documents; only a missing data file gives
  // undefined.
  return taken && { rows: taken, namingTemplate: namingTemplate || (run.request.namingTemplate ?? '') };
}

async function readRows(run: Run, path: string): Promise<readonly PlacedRow[]> {
  const { fileRead, pathOps } = run.host;
  const content = await run.stop.during<Uint8Array | string>(() => (pathOps?.readText ?? fileRead)(path));
  const { rows, columns, checksum: file } = parseDataSource(content, path);
  const message = `Loaded ${rows.length} rows from data source (${columns.join(', ')})`;
  run.emit({ type: RunEventType.RUN_LOG, message, dataFile: file });
  return rows.map((data, row) => ({ ...data, place: { row, rowCount: rows.length, file } }));
}

/** One document for each row. They all read the template's file, which no step changes. */
export function fanOut(run: Run, template: FileTracker, { rows, namingTemplate }: DataSource): FileTracker[] {
  const taken = new Set<string>();
  return rows.map(({ variables, place }, row) => {
    // Counts the rows that were taken, not those of the file: with a template at index 0, rows 2
    // and 5 become files 1 and 2, while `place.row` stays 2 and 5.
    const index = template.index + 1 + row;
    const name = resolveOutputBaseName(namingTemplate, variables, template.originalName);
    const uniqueName = resolveWithCollisionSuffix(name, taken);
    run.emit({ type: RunEventType.FILE_STARTED, fileIndex: index, fileName: uniqueName });
    const file = new FileTracker(index, template.currentPath, name, uniqueName, variables);
    file.sources = [place];
    file.search = template.search;
    return file;
  });
}
