import { cpSync, existsSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import { password } from "../server/servers";
import { businessServer } from "./businessServer";
import type { Device, LoggedCall, SetAnswer } from "./device";
import type { ApplicationState } from "./protocol";
import { show } from "./services/application";
import { tellOfOpened } from "./services/callsFromOutside";
import { databaseFile, openDatabase, releaseDatabase } from "./services/database";
import { forgetKeys, noteOf } from "./services/keyStore";
import { schedule } from "./services/recorded";
import { backgroundOf, type RunOptions } from "./services/syncService";
import { defaults, type Settings } from "./settings";
import { addNewcomer, type Topic, topicsOf } from "./topics";

const kept = ["persistent", "temporary"];
const copyOf = ({ folder }: Pick<Device, "folder">) => join(folder, "snapshot");

/** What a test can do to a device and learn from it: in the same process, or by a request to `controls/<name>`. */
export class Controls {
  constructor(private readonly phone: Device) {}

  /** The calls so far, in order, without passwords. */
  calls(service?: string, action?: string): LoggedCall[] {
    return this.phone.calls.filter(
      (call) => (!service || call.service === service) && (!action || call.action === action),
    );
  }

  /** Replaces the next answers of an action. */
  answer(service: string, action: string, answer: SetAnswer): void {
    this.phone.answer(service, action, answer);
  }

  emit(service: string, action: string, value: unknown): void {
    this.phone.emit(service, action, value);
  }

  slot(service: string, name: string, ...values: unknown[]): void {
    this.phone.slot(service, name, ...values);
  }

  /** Raises "pause", "resume", "online", "offline" or "backbutton". */
  event(name: string): void {
    this.phone.event(name);
  }

  /** Shows the keyboard with a height in pixels; 0 hides it. */
  keyboard(height: number): void {
    this.phone.emit("QVSoftKeyBoard", "init", height > 0 ? `S${height}` : "H");
  }

  connection(kind: Settings["connection"]): void {
    const wasOnline = this.phone.settings.connection !== "none";
    this.phone.settings.connection = kind;
    if (wasOnline !== (kind !== "none")) this.phone.event(wasOnline ? "offline" : "online");
  }

  readSettings(): Settings {
    return this.phone.settings;
  }

  locale(name: string): void {
    this.phone.settings.locale = name;
  }

  device(info: Partial<Settings["device"]>): void {
    Object.assign(this.phone.settings.device, info);
  }

  location(reading: Record<string, unknown>): void {
    Object.assign(this.phone.settings.location, reading);
  }

  /** Has the user come to the application, leave it for the phone's home screen, or close it. */
  application(state: ApplicationState): void {
    show(this.phone, state);
  }

  /** Has the user open a notification with these data. */
  push(data: Record<string, unknown>): void {
    show(this.phone, "open");
    tellOfOpened(this.phone, "QVPush", "notificationOpen", { tap: true, ...data });
  }

  /** Has the user open a link that leads into the application. */
  link(data: Record<string, unknown>): void {
    show(this.phone, "open");
    tellOfOpened(this.phone, "QVLinks", "openEvent", data);
  }

  /** Records of which a notification or a link can speak. */
  topics(): Topic[] {
    return topicsOf(this.phone);
  }

  /** Has the office add the one that the phone doesn't know yet. */
  newcomer(): void {
    addNewcomer(this.phone);
  }

  /** Has the time come for the scheduled synchronization, or for another one where none is scheduled. */
  task(other?: RunOptions): void {
    const run = (this.phone.state.get(schedule) as RunOptions | undefined) ?? other;
    if (!run) throw new Error("The device has no scheduled task");
    backgroundOf(this.phone).run(null, run);
  }

  /** The name of the picture that is taken or picked next, such as "tower.png"; any other text is a failure. */
  picture(given: string): void {
    this.phone.settings.picture = given;
  }

  /** Ends the script contexts of an entry page without warning. */
  kill(name: string): void {
    for (const page of [...this.phone.pages]) {
      if (page.name !== name) continue;
      page.send({ kill: true });
      page.close();
    }
  }

  /** Reads the local database on a connection of its own. */
  database(sql: string): unknown[] {
    const connection = openDatabase(this.phone.files);
    try {
      return connection.prepare(sql).all();
    } finally {
      connection.close();
    }
  }

  /** With whom anybody may look around at the device's server, by the demo site that they choose. */
  demoUsers(): Record<string, object> {
    const names = { "Sys.Language.English": "ann", "Sys.Language.Russian": "anna" };
    return Object.fromEntries(
      Object.entries(names).map(([site, UserName]) => [site, { UserName, Password: password }]),
    );
  }

  /** Makes the device as new. */
  reset(): void {
    backgroundOf(this.phone).end();
    this.phone.arrivals.clear();
    this.empty();
    forgetKeys(this.phone);
    this.phone.state.clear();
    this.phone.cookies.clear();
    this.phone.calls.length = 0;
    this.phone.clearAnswers();
    this.phone.settings = defaults();
  }

  /** Keeps a copy of all files, the database among them, and of the cookies, for `restore`. */
  snapshot(): void {
    this.phone.cookies.snapshot();
    releaseDatabase(this.phone, databaseFile(this.phone));
    rmSync(this.copy, { recursive: true, force: true });
    for (const name of kept) cpSync(join(this.phone.folder, name), join(this.copy, name), { recursive: true });
  }

  restore(): void {
    if (!existsSync(this.copy)) throw new Error("The device has no snapshot");
    this.empty();
    this.phone.cookies.restore();
    for (const name of kept) cpSync(join(this.copy, name), join(this.phone.folder, name), { recursive: true });
  }

  /**
   * Becomes as another device was at its snapshot, with a server like that one's: as if the user had done the same here. The
   * user's session isn't copied, as after a night.
   */
  imitate(name: string): void {
    const other = { name, folder: join(dirname(this.phone.folder), name) };
    this.reset();
    for (const kind of kept) cpSync(join(copyOf(other), kind), join(this.phone.folder, kind), { recursive: true });
    if (existsSync(noteOf(other))) cpSync(noteOf(other), noteOf(this.phone));
    businessServer(this.phone).controls.imitate(businessServer(other));
    // Records and settings say where the server is.
    const connection = openDatabase(this.phone.files);
    const columns = connection
      .prepare(
        "SELECT m.name AS [table], c.name AS [column] FROM sqlite_master m, pragma_table_info(m.name) c WHERE m.type = 'table'",
      )
      .all() as { table: string; column: string }[];
    for (const { table, column } of columns) {
      connection
        .prepare(`UPDATE [${table}] SET [${column}] = replace([${column}], ?, ?) WHERE instr([${column}], ?)`)
        .run(name, this.phone.name, name);
    }
    connection.close();
  }

  private get copy(): string {
    return copyOf(this.phone);
  }

  private empty(): void {
    releaseDatabase(this.phone, databaseFile(this.phone));
    for (const name of kept) rmSync(join(this.phone.folder, name), { recursive: true, force: true });
    this.phone.makeFolders();
  }
}
