/*
 * Defines the catalogue's data category, which holds a single block that turns the rows of a CSV
 * or JSON file into separate outputs.
 */
import { defineBlocks, parameter } from './define';

/**
 * Stored steps find this block by method and name, and their values by parameter name. A new block
 * name needs an entry among the former names, or older steps no longer resolve.
 */
export const DATA_BLOCKS = defineBlocks('data', [
  {
    id: 'import-data',
    name: 'Import data',
    method: 'import-data',
    family: 'data',
    outputType: 'file',
    parameters: [
      parameter('filePicker', 'dataSourcePath', 'Data File (CSV or JSON)', {
        fileFilters: [{ name: 'Data Files', extensions: ['csv', 'json'] }],
      }),
      parameter('text', 'namingTemplate', 'Output Naming Template', { placeholder: 'e.g. subfolder / filename' }),
    ],
    description:
      'Import a CSV or JSON data file to drive the workflow. One output is produced per row — column headers become {{variables}} usable in downstream step parameters.',
    inputTypes: 'CSV, JSON',
    outputLabel: 'Data-driven files',
    useCases: [
      'Generate personalised documents from a spreadsheet',
      'Batch-protect files with per-row passwords',
      'Create per-client folder structures from a CSV',
    ],
    creditCostMode: 'free',
  },
]);
