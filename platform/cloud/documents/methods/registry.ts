import type { Method } from '../method';

/**
 * Every method that runs in a process of its own. Modules are loaded there and nowhere else: what they need is large,
 * and gone with the process.
 */
const METHODS = {
  ocr: () => import('./ocr'),
  optimize: () => import('./optimize'),
  redact: () => import('./redact'),
  'set-properties': () => import('./set-properties'),
  'to-pdfa': () => import('./to-pdfa'),
  'to-png': () => import('./to-png'),
  'to-jpeg': () => import('./to-jpeg'),
  'to-pdf': () => import('./to-pdf'),
  'to-docx': () => import('./to-docx'),
  'to-xlsx': () => import('./to-xlsx'),
  'to-pptx': () => import('./to-pptx'),
  'text-bounding-boxes': () => import('./text-bounding-boxes'),
  'pii-bounding-boxes': () => import('./pii-bounding-boxes'),
  tables: () => import('./tables'),
  invoices: () => import('./invoices'),
  forms: () => import('./forms'),
  properties: () => import('./properties'),
} satisfies Record<string, () => Promise<{ method: Method }>>;

export type MethodName = keyof typeof METHODS;

export const isMethod = (name: string): name is MethodName => Object.hasOwn(METHODS, name);

export const loadMethod = async (name: MethodName): Promise<Method> => (await METHODS[name]()).method;
