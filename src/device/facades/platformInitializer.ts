import { documentEventManager } from "#core/events/documentEvents";
import { device } from "#core/platform/device";
import { loadDeviceInfo } from "#core/platform/deviceInfo";
import { refreshNetwork } from "#core/platform/network";
import { system } from "#core/platform/system";
import { startup } from "#core/startup/startup";
import { router } from "#device/router/router";
import type { BaseRouterManager } from "#device/router/routerManager";
import { run } from "#toolkit/answer";
import { Base, type ClassOf } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { find, publishedSubclasses } from "#toolkit/classes/registry";
import { BasePlatformClass } from "./basePlatformClass";
import { type Binding, bindings, routerBinding } from "./bindings";
import { statusBarManager } from "./statusBarManager";

/** Gives every facade its implementation for the platform, once in each script context. */
class PlatformInitializer extends Base {
  initialize(platform: string): void {
    if (platform === "webkit") this.initializeWebKitManagers();
    else this.initializeHybridManagers();
    for (const facade of publishedSubclasses(BasePlatformClass) as unknown as (typeof BasePlatformClass)[]) {
      facade.initializeManager(platform);
    }
  }

  initializeWebKitManagers(): void {
    startup.ApplicationLauncherFn = (start) => start();
    bindAll(({ browser }) => browser);
  }

  initializeHybridManagers(): void {
    startup.ApplicationLauncherFn = this.createOnDeviceReadyLauncherFn();
    bindAll(({ native, browser, systems }) => (!systems || systems.includes(system.name) ? native : browser));
  }

  /** Answers a function that calls another one as soon as the device is ready and has told about itself. */
  createOnDeviceReadyLauncherFn(): (start: () => void) => void {
    return (start) => {
      const onReady = async () => {
        await Promise.allSettled([loadDeviceInfo(), refreshNetwork()]);
        device.initialize();
        statusBarManager.show();
        run(start, null, []);
      };
      documentEventManager.subscribe("deviceready", onReady, false);
    };
  }
}

/** An implementation that doesn't exist leaves its facade empty; so does a facade that doesn't exist. */
function bindAll(nameOf: (binding: Binding) => string): void {
  for (const binding of bindings) {
    const facade = find<Record<string, unknown>>(binding.facade);
    if (facade) facade[binding.field ?? "Manager"] = find(nameOf(binding));
  }
  const RouterManager = find<ClassOf<BaseRouterManager> & typeof Base>(nameOf(routerBinding));
  router.initialize(RouterManager && (RouterManager.create() as BaseRouterManager));
}

export const platformInitializer = singleton(PlatformInitializer, "Quovane.PlatformInitializer");
