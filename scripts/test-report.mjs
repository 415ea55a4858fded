// What `npm test` wants to know of a run: every test's end, and what went wrong outside any test.
import { writeFileSync } from 'node:fs';

export default class {
  onTestRunEnd(modules, errors) {
    const files = modules.map((module) => ({
      path: module.relativeModuleId,
      state: module.state(),
      tests: [...module.children.allTests()].map((test) => ({
        name: test.fullName,
        state: test.result().state,
        isSecondTry: test.diagnostic()?.flaky === true,
      })),
    }));
    const outside = errors.map((error) => ({
      text: String(error.stack ?? error.message ?? error),
      path: error.VITEST_TEST_PATH,
    }));
    writeFileSync(process.env.TEST_REPORT, JSON.stringify({ files, outside }));
  }
}
