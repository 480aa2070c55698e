/*
 * Knows where the application keeps its files, makes the folders and works out which scripts a
 * revision has. `createAppDirectoryStructure` derives the folder paths from the root that
 * `ApplicationInfo` names, stores them in static fields and then creates the folders step by step
 * through callbacks. The path methods for revisions build on those fields, so they need that
 * calculation to have run. The reading methods take callbacks too, but work with promises inside,
 * where anything thrown becomes the failure answer.
 */
import { combinePath } from "#core/addresses/serverAddress";
import { InvalidParameterException, RevisionFileException } from "#core/failures/exceptions";
import { ApplicationInfo } from "#device/facades/applicationInfo";
import { Directory } from "#device/files/directory";
import { File } from "#device/files/file";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";

/** The scripts of a revision: for each item the path of its file. */
export interface SchemasPaths {
  sys: Record<string, string>;
  /**
   * Keyed by the item's name without an ending, such as `Page`; the value is the whole path, such
   * as `Pellium700/AppStructure/rev_7/src/Page.js`.
   */
  schemas: Record<string, string>;
}

export interface ChecksumInfo {
  SourceCodes: { Key: string }[];
  Models: { Key: string }[];
}

interface RevisionConfig<Results extends unknown[]> extends Answers<Results> {
  revision: number;
}

/** Every stored script has this ending; the lists that name the items don't. */
export const scriptExtension = ".js";

/** The folders in which the application keeps its files, and the paths of what each downloaded revision consists of. */
@published("Quovane.AppDirectoryStructure")
export class AppDirectoryStructure extends Base {
  static revisionDirectoryNamePrefix = "rev_";
  static StructureItemsPathsFileName = "_paths.json";
  static AppMetadataFileName = "appmetadata";
  static ChecksumInfoFileName = "checksuminfo";
  static AppManifestFileName = "_manifest.json";
  static NoMediaFileName = ".nomedia";

  /**
   * These paths are null until `calculateApplicationDirectoryPaths` has found the root; a failed
   * calculation leaves them as they were.
   */
  static ApplicationDataDirectoryPath: string | null = null;
  static ApplicationStructureDirectoryPath: string | null = null;
  static ApplicationDownloadDirectoryPath: string | null = null;
  static ApplicationLogDirectoryPath: string | null = null;
  /** The address of the file system's root, which makes a stored path an address; ends in "/". */
  static ApplicationFullRootPath: string | null = null;
  /** What the running `createAppDirectoryStructure` was given. */
  static initialConfig: Answers = {};

  /** Makes the folders that are always there, one after the other. */
  static createAppDirectoryStructure(config: Answers = {}): void {
    // The steps answer through this one field rather than through arguments, so a run has to end
    // before the next one begins.
    this.initialConfig = config;
    this.calculateApplicationDirectoryPaths(() => {
      const data = this.ApplicationDataDirectoryPath ?? "";
      const downloads = this.ApplicationDownloadDirectoryPath ?? "";
      // The order matters: the data folder comes before those inside it, the downloads folder
      // before the file in it, and the root address is read from a folder that exists by then.
      const steps = [
        (next: () => void) => this.createDirectory(next, data),
        (next: () => void) => this.createDirectory(next, this.ApplicationStructureDirectoryPath ?? ""),
        (next: () => void) => this.createDirectory(next, downloads),
        // Keeps the pictures of records out of the device's gallery.
        (next: () => void) => this.createFile(next, combinePath(downloads, this.NoMediaFileName)),
        (next: () => void) => this.createDirectory(next, this.ApplicationLogDirectoryPath ?? ""),
        (next: () => void) => this.getApplicationRootPath(next),
      ];
      // Folds the list from its end, so that each step gets the start of the following one as
      // `next`, and the last gets `callSuccess`. Nothing runs until `start()`. A step that fails
      // calls `callFailure` instead of `next`, which ends the chain and leaves the folders made so
      // far.
      const start = steps.reduceRight<() => void>(
        (next, step) => () => step(next),
        () => this.callSuccess(),
      );
      start();
    });
  }

  static calculateApplicationDirectoryPaths(success: () => void): void {
    const parameter = "RootAppDirectory";
    const data = ApplicationInfo.getProperty(parameter);
    // A root that is missing, empty or no text stops everything before a folder is made at a wrong
    // place.
    if (typeof data !== "string" || !data) {
      this.callFailure(InvalidParameterException.create({ parameter }));
      return;
    }
    this.ApplicationDataDirectoryPath = data;
    this.ApplicationStructureDirectoryPath = combinePath(data, "AppStructure");
    this.ApplicationDownloadDirectoryPath = combinePath(data, "Downloads");
    this.ApplicationLogDirectoryPath = combinePath(data, "Logs");
    success();
  }

  static getApplicationRootPath(success: () => void): void {
    const name = this.ApplicationDataDirectoryPath ?? "";
    const keep = (folder: Directory) => {
      // Cuts the data folder off its own address. With the name `Pellium700`,
      // `files/persistent/Pellium700` becomes `files/persistent`, and the next line adds the
      // closing slash; an address that already ends in a slash comes out the same.
      const address = folder.toURL().replace(`/${name}`, () => "");
      this.ApplicationFullRootPath = address.endsWith("/") ? address : `${address}/`;
      success();
    };
    // `callFailure` is passed without being bound, so `scope` has to go with it: it reads
    // `this.initialConfig`.
    Directory.open({ name, success: keep, failure: this.callFailure, scope: this });
  }

  static createDirectory(success: () => void, path: string): void {
    Directory.create({ name: path, success, failure: this.callFailure, scope: this });
  }

  static createFile(success: () => void, path: string): void {
    File.create({ name: path, success, failure: this.callFailure, scope: this });
  }

  static callSuccess(): void {
    run(this.initialConfig.success, this.initialConfig.scope, []);
  }

  static callFailure(exception: unknown): void {
    run(this.initialConfig.failure, this.initialConfig.scope, [exception]);
  }

  static getDirectoryNameForRevision(revision: number): string {
    return this.revisionDirectoryNamePrefix + revision;
  }

  static getAppStructurePathConfigForRevision(revision: number): { root: string; src: string; metadata: string } {
    const folder = this.getDirectoryNameForRevision(revision);
    // While the structure folder is still unknown, an empty text stands in its place, and the
    // result doesn't lead into the application's data.
    const root = combinePath(this.ApplicationStructureDirectoryPath ?? "", folder);
    return { root, src: combinePath(root, "src"), metadata: combinePath(root, "metadata") };
  }

  static getStructureItemsPathsFilePathForRevision(revision: number): string {
    return this.pathInRevision(revision, this.StructureItemsPathsFileName);
  }

  static getAppMetadataFilePathForRevision(revision: number): string {
    return this.pathInRevision(revision, this.AppMetadataFileName);
  }

  static getAppManifestFilePathForRevision(revision: number): string {
    return this.pathInRevision(revision, this.AppManifestFileName);
  }

  static getChecksumInfoFilePath(revision: number): string {
    return this.pathInRevision(revision, this.ChecksumInfoFileName);
  }

  private static pathInRevision(revision: number, name: string): string {
    return combinePath(this.getAppStructurePathConfigForRevision(revision).root, name);
  }

  static isChecksumInfoFileExist({ revision, ...answers }: RevisionConfig<[boolean]>): void {
    // The rest of the config, without `revision`, is what `answer` gets to report the result to.
    const name = this.getChecksumInfoFilePath(revision);
    answer(answers, async () => [(await File.exists({ name })) as boolean]);
  }

  /** Reads the list of a revision's scripts; a text that is no such list gives none. */
  static readSchemasPathsFile({ revision, ...answers }: RevisionConfig<[SchemasPaths | null]>): void {
    answer(answers, async () => {
      // Stands outside the `try` on purpose of the result: a file that can't be read is a failure,
      // while only a text that can't be parsed gives null.
      const text = await read(this.getStructureItemsPathsFilePathForRevision(revision));
      try {
        // The cast checks nothing. JSON of another shape gets through, so `getSchemasPaths` tests
        // for `sys` and `schemas` itself.
        return [JSON.parse(text) as SchemasPaths];
      } catch {
        return [null];
      }
    });
  }

  /**
   * The scripts of a revision, from the checksums that the native synchronization wrote, or else from its list. Without
   * either the revision can't be used.
   */
  static getSchemasPaths({ revision, ...answers }: RevisionConfig<[SchemasPaths]>): void {
    answer(answers, async () => {
      // `promised` supplies the callbacks, which are spread beside the revision so that the public
      // callback methods can be awaited here.
      const exists = await promised<boolean>((config) => this.isChecksumInfoFileExist({ revision, ...config }));
      if (!exists) {
        const paths = await promised<SchemasPaths | null>((config) =>
          this.readSchemasPathsFile({ revision, ...config }),
        );
        // Catches null as well as an object that lacks one of the two parts; empty objects pass,
        // so a revision may have no scripts.
        if (!paths?.sys || !paths.schemas) {
          throw RevisionFileException.create({ files: [this.getStructureItemsPathsFilePathForRevision(revision)] });
        }
        return [paths];
      }
      // Once the checksum file exists the list is no longer consulted: a broken text throws here
      // and reaches the caller as a failure.
      const text = await read(this.getChecksumInfoFilePath(revision));
      return [this.pathsFromChecksums(revision, JSON.parse(text))];
    });
  }

  private static pathsFromChecksums(revision: number, { SourceCodes, Models }: ChecksumInfo): SchemasPaths {
    const { root, src } = this.getAppStructurePathConfigForRevision(revision);
    // A key in both lists appears twice here, with the same path, and `Object.fromEntries` makes
    // one entry of it. Source codes `Page` and models `Contact`, `Page` give two scripts.
    const schemas = [...SourceCodes, ...Models].map(({ Key }) => [Key, combinePath(src, Key + scriptExtension)]);
    return {
      sys: { appmanifest: combinePath(root, `appmanifest${scriptExtension}`) },
      schemas: Object.fromEntries(schemas),
    };
  }
}

/**
 * Declared after the class that uses it, which works because the methods run only after the module
 * has been evaluated.
 */
const read = (name: string) => promised<string>((answers) => File.readToEnd({ name, ...answers }));
