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
  /** Stored files that may have run in this page already, as they were then. */
  areRepeated?: boolean;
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
    if (isWindows() || config.areRepeated) for (const script of scripts) await load(script);
    else await Promise.all(scripts.map(load));
    if (failed.length > 0 && failure) run(failure, scope, [failed]);
    else run(success, scope, []);
  }
}

/** Its host brings a script library of its own. */
const isWindows = () => "WinJS" in globalThis;

/** On Windows the page can't reach stored files: their text is read. */
async function loadScript(script: string, config: Partial<ScriptsConfig>): Promise<Thrown | undefined> {
  const isRead = config.areRepeated || (isWindows() && config.useAbsolutePath);
  if (!isRead) return environment.loadScript(addressOf(script, config), config.unordered);
  const text = await promised<string>((answers) => File.readToEnd({ name: script, ...answers }));
  // What it throws later is known by that for an error of the configuration's.
  const name = `\n//# sourceURL=${encodeURI(script)}`;
  const thrown = environment.runScript(text + name);
  return isDeclaredAgain(thrown) ? environment.runScript(`{${text}\n}${name}`) : thrown;
}

/** A page takes a `const`, `let` or `class` of its global scope only once, and runs nothing of a script that has it again. */
function isDeclaredAgain(thrown?: Thrown): boolean {
  const { name, message } = Object(thrown?.error) as Partial<Error>;
  return name === "SyntaxError" && /already been declared|duplicate variable|redeclaration/.test(String(message));
}

function addressOf(script: string, { useAbsolutePath, disableCache }: Partial<ScriptsConfig>): string {
  const address = useAbsolutePath ? toAbsoluteUrl(script) : script;
  return disableCache ? `${address}${address.includes("?") ? "&" : "?"}hash=${genGuid()}` : address;
}
