/** @typedef {import('vitest/reporters').Reporter} Reporter */

const PAUSE_MS = 30_000;

/**
 * Tells at once what has failed, and now and then how far the tests are. The failures stand at the very end once more,
 * one line for each: logs are often cut, and a long difference hides the name above it.
 * @implements {Reporter}
 */
export default class TestProgress {
  #files = 0;
  #done = 0;
  #told = Date.now();

  /** @param {readonly unknown[]} files */
  onTestRunStart(files) {
    this.#files = files.length;
  }

  /** @param {import('vitest/node').TestModule} module */
  onTestModuleEnd(module) {
    this.#done += 1;
    tell(failuresOf(module));
    if (this.#done === this.#files || Date.now() - this.#told < PAUSE_MS) return;
    this.#told = Date.now();
    console.log(`… ${this.#done} of ${this.#files} files`);
  }

  /** @param {readonly import('vitest/node').TestModule[]} modules @param {readonly unknown[]} unhandled */
  onTestRunEnd(modules, unhandled) {
    tell([...modules.flatMap(failuresOf), ...unhandled.map((error) => failure('Outside of all tests', error))]);
  }
}

/** @param {string[]} failures */
const tell = (failures) => failures.forEach((line) => console.error(line));

/** @param {import('vitest/node').TestModule} module */
const failuresOf = (module) => [
  ...module.errors().map((error) => failure(module.relativeModuleId, error)),
  ...[...module.children.allTests('failed')].map((test) =>
    failure(`${module.relativeModuleId} > ${test.fullName}`, test.result().errors?.[0]),
  ),
];

/** @param {string} name @param {unknown} error */
function failure(name, error) {
  const message = error && typeof error === 'object' && 'message' in error ? String(error.message) : String(error);
  return `✗ ${name}: ${message.trim().split('\n')[0]?.slice(0, 300)}`;
}
