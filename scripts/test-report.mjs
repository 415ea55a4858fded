// What `npm test` wants to know of a run: every test's end, and what went wrong outside any test. Who wants it to take less
// time finds there how long each took, in ms.
import { writeFileSync } from 'node:fs';

export default class {
  onTestRunStart(files) {
    this.left = files.filter(isCommon).length;
  }
  onTestModuleEnd(module) {
    if (isCommon(module) && --this.left === 0) process.send?.('computed');
  }
  onTestRunEnd(modules, errors) {
    const files = modules.map((module) => ({
      path: module.relativeModuleId,
      state: module.state(),
      took: module.diagnostic().duration,
      tests: [...module.children.allTests()].map((test) => ({
        name: test.fullName,
        state: test.result().state,
        took: test.diagnostic()?.duration,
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

function isCommon({ project }) {
  return project.name === 'common';
}
