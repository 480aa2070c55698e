/*
 * Reads the phone numbers or email addresses of a record and then calls, writes or lets the user
 * choose. The values come either from rows of another model that refer to the record, or from
 * columns of the record itself, and the presence of the communication setting decides which.
 * Execution reads the rows first; on a list it hands them to executeGridAction, which the phone
 * and email actions override, and elsewhere it shows a picker.
 */
import { messageBox } from "#controls/messages/messageBox";
import type { CommunicationPicker } from "#controls/record/communicationPicker";
import { callByPhone } from "#core/addresses/leaving";
import { text } from "#core/texts/texts";
import { CommunicationTypes } from "#core/vocabulary/communication";
import { FilterLogicalOperations, type ViewType, ViewTypes } from "#core/vocabulary/enums";
import { ActionIcons, type PageType, PageTypes } from "#core/vocabulary/pages";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { StorePageSize } from "#data/stores/paging";
import { dataUtils } from "#data/utilities/dataUtils";
import { emailManager } from "#device/facades/emailManager";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import { isEmpty } from "#toolkit/objects";
import { ActionBase, type ActionSettings } from "./action";

const { HomePhone, WorkPhone, MobilePhone, SecondaryPhone, MainPhone, Email } = CommunicationTypes;

/**
 * The two groups of settings are alternatives. With communication, labelColumn and valueColumn
 * name what is read from its rows; without it, columns does.
 */
interface CommunicationSettings extends ActionSettings {
  /** The model whose rows hold the numbers and addresses, and its column that refers to the record. */
  communication?: { model: string; filterColumn: string };
  /** The row's kind, and its number or address. */
  labelColumn?: string;
  valueColumn?: string;
  /** Without such rows: columns of the record itself. */
  model?: string;
  columns?: readonly string[];
}

/** Offers the numbers or addresses by which a record can be reached. On lists a kind of action may choose by itself. */
@published("Quovane.core.action.ActionCommunication", { also: ["Quovane.ActionCommunication"] })
export class ActionCommunication extends options(ActionBase, {
  /** The kinds that are accepted. */
  types: [] as string | readonly string[],
  viewFieldViewType: null as ViewType | null,
}) {
  protected get communications(): CommunicationSettings {
    return this.settings as CommunicationSettings;
  }

  override execute(record: BaseModel, actionData?: object | null): void {
    super.execute(record, actionData);
    const { pageType, cancellationId }: { pageType?: PageType; cancellationId?: string } = actionData ?? {};
    void this.perform(async (turn) => {
      // The rows are awaited through the turn, so nothing is shown to a user who has gone on to
      // another page in the meantime.
      const rows = await turn.wait(this.readRows(record, cancellationId));
      if (rows.length === 0) showNothingFound();
      else if (pageType === PageTypes.Grid) this.executeGridAction(rows);
      else this.showPicker(rows);
      // Finding nothing counts as success too, and the execution doesn't wait for a choice in the
      // picker.
      return true;
    });
  }

  private async readRows(record: BaseModel, cancellationId: string | undefined): Promise<BaseModel[]> {
    const { communication, labelColumn, valueColumn, model, columns = [] } = this.communications;
    const id = record.getPrimaryColumnValue();
    // A single kind and a list of kinds both become a list, with one filter for each kind. For
    // phones that makes five filters, of which a row has to meet one.
    const kinds = [this.types].flat().map((value) => Filter.create({ property: labelColumn, value }));
    const isOfRecord = communication
      ? Filter.create({ property: communication.filterColumn, value: id })
      : record.self.createPrimaryColumnFilter(id);
    // Without a labelColumn the kinds are left out and the record's filter stands alone. The
    // columns are stripped of undefined names, as both column settings are optional.
    const rows = (await dataUtils.load({
      modelName: communication?.model ?? model ?? record.modelName,
      columns: (communication ? [labelColumn, valueColumn] : columns).filter((column) => column !== undefined),
      filters: labelColumn ? Filter.group([isOfRecord, Filter.group(kinds, FilterLogicalOperations.Or)]) : isOfRecord,
      pageSize: StorePageSize,
      isCancelable: true,
      cancellationId: cancellationId ?? null,
    })) as BaseModel[];
    // The record's own row is found even if it holds no number, so it is dropped when its columns
    // are all empty. Otherwise an empty picker would appear instead of the message that nothing
    // was found.
    return communication ? rows : rows.filter((row) => columns.some((column) => !isEmpty(row.get(column))));
  }

  /**
   * Does nothing here. A subclass that acts on lists overrides it and gets at least one row, since
   * an empty result is dealt with before.
   */
  executeGridAction(_records: readonly BaseModel[]): void {}

  /** The first number or address. */
  protected findValue(records: readonly BaseModel[]): string | undefined {
    const { communication, valueColumn = "Number", columns = [] } = this.communications;
    // The order is row by row and, within a row, that of the columns. With the columns A and B, an
    // empty A and a filled B in the first row, B of the first row wins over A of the second.
    const values = records.flatMap((row) => (communication ? [valueColumn] : columns).map((column) => row.get(column)));
    const found = values.find((value) => !isEmpty(value));
    // The check for undefined comes before String, which would otherwise make the text "undefined"
    // of it.
    return found === undefined ? undefined : String(found);
  }

  /** Each time with a picker of its own: what it shows depends on the model. */
  protected showPicker(data: readonly BaseModel[]): void {
    const name = this.communications.communication ? "CommunicationPicker" : "DirectCommunicationPicker";
    const { communications: actionConfig, viewFieldViewType } = this;
    const picker = createByName<CommunicationPicker>(`Quovane.${name}`, { actionConfig, viewFieldViewType, data });
    // A picker is used once, so it is destroyed when it hides, after the other listeners to that
    // event have had their turn.
    picker.on("hide", () => picker.destroy(), null, { single: true, order: "after" });
    picker.show();
  }
}

function showNothingFound(): void {
  messageBox.show({
    title: text("Sys.MessageBox_Attention.title"),
    message: text("Sys.Action.Communication.NoCommunicationRecords"),
    maxWidth: 400,
    buttons: [{ text: text("Sys.Exception.Message.OkButton"), cls: "x-button-primary" }],
  });
}

@published("Quovane.ActionPhone")
export class ActionPhone extends options(ActionCommunication, {
  title: "Sys.Action.Phone.Caption" as string | null,
  iconCls: ActionIcons.Phone as string,
  types: [HomePhone, WorkPhone, MobilePhone, SecondaryPhone, MainPhone] as string | readonly string[],
  viewFieldViewType: ViewTypes.Phone as ViewType | null,
}) {
  /** Mobile phones are answered. */
  override executeGridAction(records: readonly BaseModel[]): void {
    const { labelColumn = "CommunicationType" } = this.communications;
    const mobile = records.filter((row) => row.getLookupPrimaryColumnValue(labelColumn) === MobilePhone);
    // With a work and a mobile number the mobile one is called without a question, and of two
    // mobile ones the first that isn't empty. Without any the user chooses among all the rows.
    const number = mobile.length > 0 ? this.findValue(mobile) : undefined;
    if (number) callByPhone(number);
    else this.showPicker(records);
  }
}

@published("Quovane.ActionEmail")
export class ActionEmail extends options(ActionCommunication, {
  title: "Sys.Action.Email.Caption" as string | null,
  iconCls: ActionIcons.Email as string,
  types: Email as string | readonly string[],
  viewFieldViewType: ViewTypes.Email as ViewType | null,
}) {
  override executeGridAction(records: readonly BaseModel[]): void {
    // No picker is shown on a list: the first address is taken, or null if the rows hold none.
    emailManager.sendEmail({ to: this.findValue(records) ?? null });
  }
}
