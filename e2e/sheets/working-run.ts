/*
 * Supplies the chat and the answers for a picture of a run in progress. The chat names three
 * blocks to add, and the answers let the run begin with twelve invoices and then leave its
 * requests open, so that it stays where it is.
 */
import type { ApiCallRequest, ApiCallResponse } from '@orvend/bridge-contract';
import type { AssistantScene } from '../../apps/orvend-wizard/src/testing/assistant-scene';
import { replied, said } from './assistant-states';
import type { Answers } from './stand-in';

const INVOICES = [
  'Aldermoor Paper 2291.pdf',
  'Brightwater Energy, March.pdf',
  'Castell & Daughters 0087.pdf',
  'Delivery note 5512.pdf',
  'Eastgate Office rent, Q2.pdf',
  'Fennimore Freight 40118.pdf',
  'Greaves Printing 731.pdf',
  'Harbour Insurance 2031.pdf',
  'Ibex Travel 9920.pdf',
  'Juniper Catering 318.pdf',
  'Kestrel Telecom, March.pdf',
  'Larkin & Sons 1204.pdf',
];

/** A chat in which the assistant has added steps for invoices. */
export const INVOICE_CHAT: AssistantScene = {
  messages: [
    said('Our scanned invoices can’t be searched, and the archive only takes PDF/A.'),
    replied('Then each invoice goes through three steps. The originals stay as they are.'),
  ],
  addedBlocks: ['ocr-pdf', 'optimize-pdf', 'pdf-to-pdfa'],
};

/** A folder with invoices, and a cloud service that stops answering in the middle of the second step. */
export function halfway(): Answers {
  // 12 invoices give 18 answers: with one request per document, 12 for the first step and 6 for
  // the second. The counter belongs to one call of `halfway`, so each set of answers starts
  // afresh.
  let left = INVOICES.length * 1.5;
  const answer = (result: object): ApiCallResponse => ({
    status: 200,
    headers: {},
    ok: true,
    body: JSON.stringify({ result }),
  });
  // Serves both kinds of API call, which therefore use up the same counter.
  const work = ({ method }: ApiCallRequest) => {
    // The request downloads a result.
    if (method === 'GET') return answer({});
    // Compares before it counts down, so exactly 18 requests are answered. Downloads return
    // earlier and don't count.
    return left-- > 0 ? answer({ file: { URL: 'https://example.com/' } }) : new Promise<never>(() => undefined);
  };
  return {
    'folder:check-run': {
      source: { exists: true, supported: INVOICES.length, unsupported: 0 },
      destExists: true,
      destReadable: true,
      sameFolder: false,
    },
    'folder:exists': true,
    'folder:list-supported': (folder) => INVOICES.map((name) => `${folder}/${name}`),
    'folder:file-sizes': INVOICES.map(() => 1),
    'folder:create-results': ({ parent, name }) => ({ path: `${parent}/${name}` }),
    'folder:list-tree': [],
    'file:size': 1,
    'temp:create': '/tmp/run',
    'api:call': work,
    'api:call-async': work,
  };
}
