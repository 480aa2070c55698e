import type { NativeTask } from "#core/vocabulary/enums";
import type { Answers } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { objectFacade } from "./facade";

/** Milliseconds between two runs; a run takes place whether the application is open or not. */
interface Interval extends Answers {
  interval: number;
}

export interface TaskConfig extends Interval {
  name: (typeof NativeTask)[keyof typeof NativeTask];
  params: object;
}

interface TaskSchedulerManager {
  add(config?: Partial<TaskConfig>): void;
  remove(config?: Partial<TaskConfig>): void;
}

/** Has the phone do something at intervals. */
export const taskScheduler = singleton(
  class extends objectFacade<TaskSchedulerManager>({ calls: ["add", "remove"] }) {},
  "Quovane.nativeApi.TaskScheduler",
  { also: ["Quovane.TaskScheduler"] },
);

export interface TrackingConfig extends Interval {
  /** Of the notification that tells the user of it. */
  notificationCaption: string;
}

interface LocationServiceManager {
  run(config?: Partial<TrackingConfig>): void;
  stop(config?: Answers): void;
}

/** Has the phone note at intervals where it is. */
export const locationService = singleton(
  class extends objectFacade<LocationServiceManager>({ calls: ["run", "stop"] }) {},
  "Quovane.nativeApi.LocationService",
  { also: ["Quovane.LocationService"] },
);
