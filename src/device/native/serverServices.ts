/*
 * Restores single records and runs sign-out, feature states and approvals through native plugins.
 * Whatever the native side reports as a failure goes through `loggedException`, which has it
 * parsed, logs it and returns the exception to throw. Record recovery creates an instance per
 * request, while the services are static objects that fetch the plugin's face on each call.
 */
import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { exceptionParserService } from "#core/services/exceptionParser";
import { currentUserInfo } from "#core/user/currentUserInfo";
import type { RecoveryRequest, ServerServices } from "#device/facades/nativeServices";
import { callPlugin, plugin } from "#device/plugins/bridge";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

function loggedException(error: unknown): Exception {
  const exception = exceptionParserService().getException(error);
  logger.error(exception);
  return exception;
}

/** Restores one record. */
@published("Quovane.nativeApi.HybridDataRecovery")
export class HybridDataRecovery extends options(Base, {
  modelName: "",
  recordId: "",
  revision: null as number | null,
  failure: null as ((exception: unknown) => void) | null,
}) {
  static restoreRecord(request: RecoveryRequest): Promise<unknown> {
    const restored = this.create({ ...request }).restoreRecord();
    // Who is told by `failure` needn't look at the promise.
    if (request.failure) restored.catch(() => {});
    return restored;
  }

  override construct(request: Record<string, unknown>): void {
    // The revision comes after the spread, so the user's current one wins over one in the request.
    super.construct({ ...request, revision: currentUserInfo.getCurrentRevision() });
  }

  async restoreRecord(): Promise<unknown> {
    try {
      return await callPlugin("QVDataRecoveryPlugin", "restoreRecord", this.modelName, this.recordId, this.revision);
    } catch (error) {
      const exception = this.processFailure(error);
      // The callback hears first, then the promise rejects with the same exception; a caller who
      // uses both is told twice.
      run(this.failure, null, [exception]);
      throw exception;
    }
  }

  processFailure(error: unknown): Exception {
    return loggedException(error);
  }
}

/** Sign-out, feature states and approvals, done by the native side. */
@published("Quovane.nativeApi.HybridServices")
export class HybridServices extends Base {
  static MainMenuService: ServerServices["MainMenuService"] = {
    logout: (config: Answers) =>
      answer(config, async () => {
        const { MainMenuService } = face();
        // The native logout takes two callbacks, so `promised` turns them into a promise that
        // `refuse` can be attached to.
        await promised<void>(({ success, failure }) => MainMenuService.logout(success, failure)).catch(refuse);
        return [];
      }),
  };

  static FeatureService: ServerServices["FeatureService"] = {
    // `refuse` throws again, so the caller's promise still rejects, now with the parsed exception.
    getFeatureState: (code) => face().FeatureService.getFeatureState(code).catch(refuse),
  };

  static ApprovalService: ServerServices["ApprovalService"] = {
    approve: (schemaName, visaId) => face().ApprovalService.approve(schemaName, visaId).catch(refuse),
    reject: (schemaName, visaId, comment) => face().ApprovalService.reject(schemaName, visaId, comment).catch(refuse),
  };

  /**
   * It has to throw: a handler that returned would turn the failure into a fulfilled promise.
   */
  static processFailure(error: unknown): never {
    throw loggedException(error);
  }
}

/**
 * The static fields above mention this constant before it has a value. That works because they
 * read it inside functions that run later; using it directly in a static initializer would throw.
 */
const refuse = (error: unknown) => HybridServices.processFailure(error);

/**
 * Sign-out reports through callbacks, while feature states and approvals return promises as the
 * facade does.
 */
interface ServicesFace extends Pick<ServerServices, "FeatureService" | "ApprovalService"> {
  MainMenuService: { logout(success: () => void, failure: (error: unknown) => void): void };
}

function face(): ServicesFace {
  return plugin("QVServicesPlugin") as unknown as ServicesFace;
}
