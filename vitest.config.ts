import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";

/** Machines are shared: what is waited for may take long, and a test that waits for it takes no longer than that. */
const shared = { testTimeout: 60_000, hookTimeout: 60_000, expect: { poll: { timeout: 15_000 } } };

/** What takes longest begins first, so that no core waits for it in the end. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification) =>
      /gallery|stor(y|ies)\.|simulation\.|sync(Log)?\.|online|activities|settings/i.test(moduleId);
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    // A failure is found among few other lines: what tests provoke on purpose is shown only where one has failed.
    slowTestThreshold: 30_000,
    // Work that ends silently may have nobody who waits for it; in a browser the client says so itself.
    onUnhandledError: ({ name }) => name !== "Silence",
    silent: "passed-only",
    projects: [
      {
        test: {
          ...shared,
          name: "unit",
          include: ["{src,dev,scripts,tests}/**/*.test.ts"],
          exclude: ["tests/browser/**"],
          // Files follow one another in a process, each with modules and globals of its own: to begin a process takes longer.
          pool: "vmForks",
          setupFiles: ["tests/ownGlobals.ts", "tests/withoutScreen.ts"],
        },
      },
      {
        test: {
          ...shared,
          name: "browser",
          include: ["tests/browser/**/*.test.ts"],
          globalSetup: "tests/browser/setup.ts",
          // The files of one process share its browser.
          isolate: false,
          sequence: { groupOrder: 1 },
        },
      },
      {
        test: {
          ...shared,
          name: "bench",
          include: ["bench/**/*.bench.ts"],
          globalSetup: "tests/browser/setup.ts",
          testTimeout: 300_000,
          fileParallelism: false,
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
