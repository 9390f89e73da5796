/**
 * Repeats at the very end which tests have failed and why, one line for each: logs are often cut, and a long difference
 * hides the name above it.
 * @type {import('vitest/reporters').Reporter}
 */
export default {
  onTestRunEnd(modules, unhandled) {
    const failures = modules.flatMap((module) => [
      ...module.errors().map((error) => [module.relativeModuleId, error]),
      ...[...module.children.allTests('failed')].map((test) => [
        `${module.relativeModuleId} > ${test.fullName}`,
        test.result().errors?.[0],
      ]),
    ]);
    for (const [name, error] of [...failures, ...unhandled.map((error) => ['Outside of all tests', error])]) {
      console.error(`✗ ${name}: ${firstLine(error)}`);
    }
  },
};

/** @param {unknown} error */
function firstLine(error) {
  const message = error && typeof error === 'object' && 'message' in error ? String(error.message) : String(error);
  return message.trim().split('\n')[0]?.slice(0, 300);
}
