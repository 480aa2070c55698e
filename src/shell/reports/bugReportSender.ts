/*
 * Collects technical data about the device and has emailManager send them, with files or without.
 * There are three ways in: send for a failure, sendErrorLog for the log files, and
 * sendUsageStatistics for the SysLog records. The first two read the technical data and then write
 * the e-mail; the third builds two files first, step by step. The steps hand their results on
 * through static fields: getTechData fills TechInfoText, createFile adds to EmailAttachments, and
 * giveUp reads Config. So getTechData has to be done before getEmailBody or the device file needs
 * the text.
 */
import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { systemInfo } from "#core/user/systemInfo";
import { settingOf } from "#core/values/systemSettings";
import { Proxies, SpecialSymbolTypes } from "#core/vocabulary/enums";
import type { RecordNamed } from "#data/models/typedRecords";
import { dataUtils } from "#data/utilities/dataUtils";
import { emailManager } from "#device/facades/emailManager";
import { fileLogger } from "#device/facades/fileLogger";
import { File } from "#device/files/file";
import { zip } from "#device/files/zip";
import { AppDirectoryStructure } from "#structure/appDirectoryStructure";
import { answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { csvOf } from "./csv";

type Step = () => void;
type UsageRecord = RecordNamed<"SysLog">;

interface UsageReport {
  data: readonly UsageRecord[];
  /** Runs when the user has the report before them, and when there will be none. */
  callback?: Step | null;
}

interface ErrorLogRequest {
  /** Gets a message where there is nothing to send. */
  success?: ((message?: string) => void) | null;
  /**
   * Gets the exception when the log files can't be listed or the e-mail fails.
   */
  failure?: ((exception: Exception) => void) | null;
  scope?: unknown;
}

interface ReportFile {
  fileName: string;
  /** Whether the text goes into an archive. */
  zip?: boolean;
  /**
   * Without a dot, and txt where it is left out. For an archive it belongs to the text inside,
   * while the archive itself ends in zip.
   */
  fileExtension?: string;
}

/** Has the user send support what it needs by e-mail: a failure, the log files, or how the application was used. */
@published("Quovane.BugReportSender")
export class BugReportSender extends Base {
  static EmailSubject = "Mobile Pellium bug report";
  static ErrorLogEmailSubject = "Mobile usage log";
  static CellDelimiter = "|";
  /** Support's address, which whoever ships the client sets. */
  static EmailRecipient = "support@example.com";

  // Of the report that is being built.
  static Config: UsageReport | null = null;
  /**
   * Each kind of report overwrites it through getTechData, so sendSysLogData needn't empty it.
   */
  static TechInfoText = "";
  static EmailAttachments: string[] = [];
  static Body = "";

  /** Reports a failure. */
  static send(body?: string | null, callback?: Step | null, scope?: unknown): void {
    this.getTechData(() => {
      const subject = this.getEmailSubject(this.EmailSubject);
      const email = { to: this.EmailRecipient, subject, body: this.getEmailBody(body) };
      emailManager.sendEmail({ ...email, callback: () => run(callback, scope, []) });
    });
  }

  static sendErrorLog({ success, failure, scope }: ErrorLogRequest): void {
    const fail = (exception: Exception) => run(failure, scope, [exception]);
    const send = (attachments: readonly string[]) => {
      const subject = this.getEmailSubject(this.ErrorLogEmailSubject);
      emailManager.sendEmail({
        to: this.EmailRecipient,
        subject,
        body: this.getEmailBody(),
        attachments,
        failure: fail,
      });
    };
    fileLogger.getLogFilesUrl({
      success: (files) => {
        // No files means no e-mail: success gets the text that says so. With files, the technical
        // data have to be there before send runs, since the body is made of them.
        if (files.length === 0) run(success, scope, [text("Sys.LogFileEmpty")]);
        else this.getTechData(() => send(files));
      },
      failure: fail,
    });
  }

  static sendUsageStatistics(): void {
    busyMask.show();
    // Who reads the records has logged why that failed.
    answer({ failure: () => {} }, async () => {
      try {
        const columns = ["CreatedOn", "Message", "Component", "Duration"];
        const data = await dataUtils.load({ modelName: "SysLog", columns, proxy: Proxies.SQLite, autoDestroy: true });
        // The promise of sendSysLogData stays open when a step gives up, so the wait is for the
        // callback, which runs after the last step and also from giveUp.
        if (data.length > 0) await new Promise<void>((callback) => void this.sendSysLogData({ data, callback }));
        else messageBox.showMessage(text("Sys.MobileSettingsPage.UsageStatisticsNoData"));
      } finally {
        // Takes the mask away after a report, after the message that there are no data, and after
        // a failed load.
        busyMask.hide();
      }
      return [];
    });
  }

  /** Each step starts the next one, unless it had to give up. */
  static async sendSysLogData(config: UsageReport): Promise<void> {
    this.Config = config;
    // Emptied for each report, or the files of the one before would be attached again.
    this.EmailAttachments = [];
    this.Body = "";
    const table = this.getCSVString(this.getDataFromRecords(config.data));
    // Gives UsageStatisticsReport.zip with UsageStatisticsReport.csv inside; the device data
    // become DeviceInfo.txt.
    const statistics = { fileName: "UsageStatisticsReport", zip: true, fileExtension: "csv" };
    // Each promise resolves when its step calls next. A step that fails calls giveUp instead: its
    // promise stays pending, nothing below it runs, and the callback at the end isn't called a
    // second time.
    await new Promise<void>((next) => this.getTechData(next));
    await new Promise<void>((next) => void this.createFile(next, { fileName: "DeviceInfo" }, this.TechInfoText));
    await new Promise<void>((next) => void this.createFile(next, statistics, table));
    await new Promise<void>((next) => this.sendEmailWithAttachments(next));
    config.callback?.();
  }

  // Steps and parts

  static getTechData(next: Step): void {
    const callback = (data: unknown) => {
      this.TechInfoText = String(data);
      next();
    };
    void systemInfo.getTechData({ addExtraData: true, callback });
  }

  static getEmailSubject(subject: string): string {
    return `${subject} (${currentUserInfo.serverUrl})`;
  }

  static getEmailBody(body?: string | null): string {
    // The technical data come first, then the text on a new line. An empty or missing body adds no
    // line.
    return this.TechInfoText + (body ? SpecialSymbolTypes.Email.newLine + body : "");
  }

  static getDataFromRecords(records: readonly UsageRecord[]): unknown[][] {
    return records.map((record) => {
      const moment: unknown = record.get("CreatedOn");
      const cells: unknown[] = [record.get("Message"), record.get("Duration"), record.get("Component")];
      // An invalid date would make toISOString throw, so such a row ends after three cells, as one
      // without a date does: Open, 12 and List give Open|12|List. The date is the last cell, so
      // its lack shifts no other.
      const isMoment = moment instanceof Date && !Number.isNaN(moment.getTime());
      return isMoment ? [...cells, moment.toISOString()] : cells;
    });
  }

  static getCSVString(rows: readonly (readonly unknown[])[]): string {
    return csvOf(rows, this.CellDelimiter);
  }

  /** Writes a file of the report in the place of the one before. */
  static async createFile(next: Step, { fileName, zip: isZipped, fileExtension }: ReportFile, text: string) {
    const extension = fileExtension || "txt";
    const folder = AppDirectoryStructure.ApplicationLogDirectoryPath;
    try {
      const name = `${folder}/${fileName}.${isZipped ? "zip" : extension}`;
      const file = await promised<File>((answers) => void File.create({ name, ...answers }));
      const path = file.toURL();
      const archive = { path, data: text, name: `${fileName}.${extension}` };
      if (isZipped) await promised<void>((answers) => zip.createZip({ ...archive, ...answers }));
      else await promised<void>((answers) => void file.write({ text, shouldTruncate: true, ...answers }));
      // Added once the writing has succeeded, so a file that failed is never attached.
      this.EmailAttachments.push(path);
    } catch (error) {
      // Returns without calling next, which is what stops the chain in sendSysLogData.
      this.giveUp(error as Exception);
      return;
    }
    next();
  }

  static sendEmailWithAttachments(next: Step): void {
    // The setting may name several addresses with semicolons between them: a;b becomes two
    // recipients. Where it is empty, EmailRecipient is used.
    const recipients = settingOf("MobileAppUsageStatisticsEmail") || this.EmailRecipient;
    emailManager.sendEmail({
      to: String(recipients).split(";"),
      subject: text("Sys.MobileSettingsPage.UsageStatisticsEmailSubject"),
      body: this.Body,
      attachments: this.EmailAttachments,
      callback: next,
      failure: (exception) => this.giveUp(exception as Exception),
    });
  }

  private static giveUp(exception: Exception): void {
    // The callback has to run here too, because sendUsageStatistics waits for it and keeps the
    // busy mask up until then.
    logger.error(exception);
    this.Config?.callback?.();
  }
}
