/** The areas of the page. Each may import only areas to its left. */
const areas = ['core', 'bridge', 'settings', 'history', 'workflow', 'assistant', 'onboarding'];
/** Stores and services of `core` need those of the bridge and of the settings. */
const servicesInOrder = ['bridge', 'settings', 'core', 'history', 'workflow', 'assistant'];
/** The rooms of the main process, in the same way; one that isn't listed can't import another. */
const hostRooms = [
  ...['tools', 'secrets', 'auth', 'settings-store', 'analytics', 'folder-looks', 'files', 'cloud', 'window'],
  ...['folder-watcher', 'pdf-looks', 'local-engine', 'runs', 'requests'],
];
/** Those of single files, each of which neighbours may use. */
const openHostRooms = ['tools', 'secrets', 'files', 'window', 'runs', 'pdf-looks'];
/** The rooms of the document steps on this machine. */
const documentRooms = [
  ...['forms', 'pictures', 'recognition', 'personal-data'],
  ...[
    'reading',
    'reading/letters',
    'reading/pages',
    'reading/search',
    'reading/texts',
    'reading/tables',
    'reading/tree',
  ],
  ...['conversion', 'redaction', 'archive', 'invoices', 'placed', 'excel', 'word', 'slides'],
  ...['methods', 'processes', 'service'],
];

/** Each place is a regular expression for the paths of its files. */
const inAreas = (/** @type {string} */ folder) => `^libs/(?:${areas.join('|')})/${folder}/`;
const feature = inAreas('feature');
const ui = inAreas('ui');
const dataAccess = inAreas('data-access');
const utils = inAreas('utils');
const sharedUi = '^libs/shared/ui/';
const sharedUtils = '^libs/shared/utils/';
const contract = '^libs/bridge/contract/';
const hostRoom = '^host/[^/]+/';
const desktopAdapter = '^platform/desktop/chromium/';
const desktop = '^platform/desktop/(?!chromium/)';
const tools = '^platform/tools/';
const paxlin = '^platform/paxlin/';
const documents = '^platform/cloud/documents/[^/]+$';
const documentRoom = '^platform/cloud/documents/[^/]+/';
const cloud = '^platform/cloud/(?!documents/)';

const ours = '^(?:apps|host|libs|platform)/';
const tests = '\\.spec\\.ts$|/testing/';

/**
 * @param {string} from files of one place, which may always import each other
 * @param {string[]} to what else of the project they may import
 * @returns {import('dependency-cruiser').IForbiddenRuleType}
 */
const mayImport = (from, to) => ({
  name: 'not its neighbour',
  severity: 'error',
  from: { path: from, pathNot: tests },
  to: { path: ours, pathNot: [from, ...to] },
});
/** @param {(name: string) => string} place @param {string[]} order @param {string[]} to */
const inOrder = (place, order, to) =>
  order.map((name, index) => mayImport(place(name), [...order.slice(0, index).map(place), ...to]));

/** @type {import('dependency-cruiser').IConfiguration} */
export default {
  forbidden: [
    mayImport('^apps/', [feature, ui, dataAccess, utils, sharedUi, sharedUtils]),
    ...areas.map((area) => mayImport(`^libs/${area}/feature/`, [ui, dataAccess, utils, sharedUi, sharedUtils])),
    ...areas.map((area) => mayImport(`^libs/${area}/ui/`, [utils, sharedUi, sharedUtils])),
    ...inOrder((area) => `^libs/${area}/data-access/`, servicesInOrder, [utils, sharedUtils, contract]),
    ...inOrder((area) => `^libs/${area}/utils/`, areas, [contract]),
    mayImport(sharedUi, [utils, sharedUtils]),
    mayImport(sharedUtils, [utils, contract]),
    mayImport(contract, []),
    mayImport('^host/main\\.ts$', ['^host/', desktop, desktopAdapter, tools, contract]),
    mayImport('^host/(?!main)[^/]+$', ['^host/', desktop, tools, contract]),
    ...inOrder((room) => `^host/${room}/`, hostRooms, [desktop, tools, contract]),
    mayImport(desktopAdapter, [desktop, tools]),
    mayImport(desktop, []),
    mayImport(paxlin, []),
    mayImport(tools, []),
    mayImport(cloud, [documentRoom, paxlin, tools]),
    mayImport(documents, [cloud, paxlin, tools]),
    ...inOrder((room) => `^platform/cloud/documents/${room}/${room === 'reading' ? '[^/]+$' : ''}`, documentRooms, [
      documents,
      cloud,
      paxlin,
      tools,
    ]),
    {
      name: 'nothing runs in both processes',
      comment: 'The contract has only types. It is all that the page and the main process share.',
      severity: 'error',
      from: { pathNot: [contract, tests] },
      to: { path: contract, dependencyTypesNot: ['type-only'] },
    },
    {
      name: "what a neighbour's index.ts doesn't list is its own affair",
      comment: 'Besides it, `markdown.ts` may be imported: it is separate, since few need its large libraries.',
      severity: 'error',
      from: { path: '^([^/]+/[^/]+/?[^/]*)', pathNot: tests },
      to: { path: '^libs/', pathNot: ['^libs/[^/]+/[^/]+/(?:index|markdown)\\.ts$', '^$1/'] },
    },
    {
      name: "what a room's index.ts doesn't list is its own affair",
      severity: 'error',
      from: { path: '^host/([^/]+)', pathNot: tests },
      to: {
        path: hostRoom,
        pathNot: ['^host/[^/]+/index\\.ts$', '^host/$1/', `^host/(?:${openHostRooms.join('|')})/`],
      },
    },
    {
      name: 'rules know no framework and no disk',
      comment: 'They contain only rules and records, which get all data from their callers.',
      severity: 'error',
      from: { path: utils, pathNot: tests },
      to: { pathNot: ['^libs/', '^node_modules/(?!@(?:angular|ngrx)/)'] },
    },
    {
      name: 'no circles',
      severity: 'error',
      from: { pathNot: tests },
      to: { circular: true },
    },
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    exclude: { path: '(?:^|/)dist/' },
    tsConfig: { fileName: 'tsconfig.base.json' },
    tsPreCompilationDeps: true,
  },
};
