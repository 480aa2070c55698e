import { Exception } from "#core/failures/exceptions";
import { platform } from "#core/platform/platform";
import { callPlugin } from "#device/plugins/bridge";
import { type Answers, answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";

/** Installs the database that came with the application, if one did. */
@published("Quovane.Sync.DatabaseCopyManager")
export class DatabaseCopyManager extends Base {
  /** Answers the path of the database; a browser has none. */
  checkPredefinedDatabaseExists(config: Answers<[string | null]>): void {
    answer(config, async () => [platform.isWebKit ? null : await call<string>("checkPredefinedDatabaseExists")]);
  }

  /** Puts the database in the place of the local one. */
  copy({ path, ...answers }: Answers & { path: string }): void {
    answer(answers, async () => {
      await call("copy", path);
      return [];
    });
  }
}

async function call<T>(action: string, ...args: unknown[]): Promise<T> {
  try {
    return await callPlugin<T>("QVCopyDB", action, ...args);
  } catch (error) {
    throw error instanceof Error ? error : Exception.create({ message: String(error) });
  }
}
