/** Says which file of measurements has begun: some take minutes. */
export default class BenchReporter {
  began = Date.now();
  count = 0;
  begun = 0;

  /** @param {readonly unknown[]} files */
  onTestRunStart(files) {
    this.count = files.length;
  }

  /** @param {import("vitest/node").TestModule} file */
  onTestModuleQueued({ relativeModuleId }) {
    const minutes = Math.floor((Date.now() - this.began) / 60_000);
    console.log(`\n${relativeModuleId}, ${++this.begun} of ${this.count}, after ${minutes} min`);
  }
}
