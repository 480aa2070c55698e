import { genGuid } from "#core/values/guid";
import { File } from "#device/files/file";
import { toAbsoluteUrl } from "#device/files/filePaths";
import { type Answers, promised, run } from "#toolkit/answer";
import { Base, further } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import type { Thrown } from "#toolkit/pageScripts";

export interface ScriptsConfig extends Pick<Answers, "success" | "scope"> {
  /** Addresses, in the order in which they run. */
  scripts: readonly string[];
  /** Gets those that can't be loaded; the others have run. Without it they don't matter. */
  failure?: ((scripts: string[]) => void) | null;
  /** Hears of each script as soon as it has run, with what it threw; else that is an uncaught error. */
  ran?: ((script: string, thrown?: Thrown) => void) | null;
  /** The addresses are paths of stored files. */
  useAbsolutePath?: boolean;
  /** They come from elsewhere, maybe late: the application's own don't wait for them. */
  unordered?: boolean;
  /** No copy that the web view has kept is used. */
  disableCache?: boolean;
}

/** Loads scripts into the page. Each call is an object of this class. */
@published("Quovane.ScriptLoader")
export class ScriptLoader extends Base {
  static load(config: ScriptsConfig): void {
    void this.create(further({ ...config })).load(config);
  }

  async load({ scripts, success, failure, ran, scope, ...config }: ScriptsConfig): Promise<void> {
    const failed: string[] = [];
    const load = async (script: string) => {
      try {
        const thrown = await loadScript(script, config);
        if (ran) run(ran, scope, [script, thrown]);
        else if (thrown) environment.reportUncaught(thrown.error);
      } catch {
        failed.push(script);
      }
    };
    if (isWindows()) for (const script of scripts) await load(script);
    else await Promise.all(scripts.map(load));
    if (failed.length > 0 && failure) run(failure, scope, [failed]);
    else run(success, scope, []);
  }
}

/** Its host brings a script library of its own. */
const isWindows = () => "WinJS" in globalThis;

/** On Windows the page can't reach stored files: their text is read. */
async function loadScript(script: string, config: Partial<ScriptsConfig>): Promise<Thrown | undefined> {
  if (!isWindows() || !config.useAbsolutePath)
    return environment.loadScript(addressOf(script, config), config.unordered);
  return environment.runScript(await promised<string>((answers) => File.readToEnd({ name: script, ...answers })));
}

function addressOf(script: string, { useAbsolutePath, disableCache }: Partial<ScriptsConfig>): string {
  const address = useAbsolutePath ? toAbsoluteUrl(script) : script;
  return disableCache ? `${address}${address.includes("?") ? "&" : "?"}hash=${genGuid()}` : address;
}
