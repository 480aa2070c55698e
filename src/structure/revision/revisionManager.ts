import { featureUtils } from "#core/application/featureUtils";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { systemData } from "#database/local/systemData";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { File } from "#device/files/file";
import { isSilence, promised, run } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Evented } from "#toolkit/events";
import { AppDirectoryStructure } from "../appDirectoryStructure";

/** Under this key stands when which revision was last given another chance. */
const chanceKey = "RevisionTriedAgain";
/** A revision that fails again so soon after its chance fails at each start. */
const chanceTime = 60_000;

/** Knows whether a downloaded revision is complete, and goes back to the one before when it turns out to be broken. */
class RevisionManager extends Evented {
  /** The numbers as the last reversion has left them; none while they are open. */
  private settled: string | null = null;
  /** "revisionreverted" is about to come. */
  isReverting = false;

  /**
   * The file that is written last tells that a revision is complete: `callback` gets the answer and its path. A revision
   * stays complete when the server's switches hand its download over to the native side, or take it back.
   */
  isAvailable(
    revision: number | null | undefined,
    callback: (isAvailable: boolean, path?: string) => void,
    scope?: unknown,
  ): void {
    if (typeof revision !== "number") {
      run(callback, scope, [false]);
      return;
    }
    const list = AppDirectoryStructure.getStructureItemsPathsFilePathForRevision(revision);
    const manifest = AppDirectoryStructure.getAppManifestFilePathForRevision(revision);
    const checksums = AppDirectoryStructure.getChecksumInfoFilePath(revision);
    const isNative = featureUtils.useNativeSynchronization();
    const name = isNative ? manifest : list;
    const answer = (isAvailable: boolean) => run(callback, scope, [isAvailable, name]);
    areReadable(name)
      .then((isThere) => isThere || (isNative ? areReadable(list) : areReadable(checksums, manifest)))
      .then(answer);
  }

  /**
   * Raises "revisionreverted" with whether a revision is left. Where none came before the broken one, it may have another
   * chance, but only one: the application would start over and over.
   */
  revertToPrevious(): void {
    // What is loaded comes from the broken revision until the page goes: more of it may fail.
    if (this.settled === numbers()) return;
    this.settled = numbers();
    this.isReverting = true;
    void this.revert();
  }

  private async revert(): Promise<void> {
    const { applicationRevision: revision, newApplicationRevision: waiting } = currentUserInfo;
    // After the first download both are the same.
    const isBroken = waiting === null || waiting === revision;
    const isThere = await new Promise<boolean>((resolve) => this.isAvailable(revision, resolve));
    const isLeft = isThere && !(isBroken && (await hadItsChance(revision)));
    currentUserInfo.applicationRevision = isLeft ? revision : null;
    // One that another page has downloaded meanwhile isn't to blame: the next start uses it.
    if (waiting !== null) currentUserInfo.newApplicationRevision = null;
    this.settled = numbers();
    try {
      await promised((answers) => mobileSettingsManager.save({ data: currentUserInfo.getData(), ...answers }));
    } catch (exception) {
      if (isSilence(exception)) throw exception;
      this.isReverting = false;
      this.fire("revisionreverted", false, exception);
      return;
    }
    this.isReverting = false;
    this.fire("revisionreverted", isLeft);
  }
}

const numbers = () => `${currentUserInfo.applicationRevision} ${currentUserInfo.newApplicationRevision}`;

async function areReadable(...names: string[]): Promise<boolean> {
  const read = (name: string) => promised<string>((answers) => File.readToEnd({ name, ...answers }));
  try {
    const texts = await Promise.all(names.map(read));
    return texts.every((text) => JSON.parse(text));
  } catch {
    return false;
  }
}

/** Whether a revision was given another chance just now; else it has it from here on. */
async function hadItsChance(revision: number | null): Promise<boolean> {
  const [number, time] = ((await systemData.getValue(chanceKey)) ?? "").split(" ");
  if (number === String(revision) && environment.now() - Number(time) < chanceTime) return true;
  // Without a note nobody would know the next time.
  return systemData.setValue(chanceKey, `${revision} ${environment.now()}`).then(
    () => false,
    () => true,
  );
}

export const revisionManager = singleton(RevisionManager, "Quovane.core.RevisionManager", {
  also: ["Quovane.RevisionManager"],
});
