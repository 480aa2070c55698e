import { text } from "#core/texts/texts";
import { TextField } from "#screen/fields/textField";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import { encodeText } from "#toolkit/text/html";

/** What no file name may hold. */
const refused = /[*\\:<>|"/;?@=&]/g;

/** The name of a file, which can be changed but for its ending. Its value, the file itself, stays as it is. */
@published("Quovane.controls.FileField", { also: ["Quovane.FileField"], type: "qvfilefield" })
export class FileField extends options(TextField, {
  cls: "x-field-image",
  clearIcon: false,
  readOnly: true,
  disabled: true,
  /** The record's column that holds the name. */
  displayColumn: null as string | null,
  displayValue: null as string | null,
}) {
  private baseName: string | null = null;
  private extension: string | null = null;

  override initConfig(config: Record<string, unknown>): void {
    super.initConfig({ placeHolder: text("Sys.ImageField.EmptyText"), ...config });
  }

  // The file

  override setValue(value: unknown): this {
    this.keepOption("value", value);
    this.updateEmptyCls();
    return this;
  }

  override updateValue(): void {}

  override getValue(): unknown {
    return this.readOption("value");
  }

  protected override showValue(): void {
    this.setExtensionVisible(document.activeElement !== this.inputElement);
  }

  protected override isEmpty(): boolean {
    return super.isEmpty() && isEmpty(this.readOption("value"));
  }

  // Its name

  setDisplayValue(fileName: string | null): this {
    // A name such as ".profile" is no ending.
    const [, name = fileName, extension = null] = /^(.+)\.([^.]*)$/s.exec(fileName ?? "") ?? [];
    this.baseName = name || null;
    this.extension = extension;
    this.setExtensionVisible(true);
    return this;
  }

  /** The name under which the file can be saved. */
  getDisplayValue(): string | null {
    return this.baseName && this.getFullDisplayValue().replace(refused, "");
  }

  getFullDisplayValue(): string {
    const name = this.baseName ?? "";
    return this.extension === null ? name : `${name}.${this.extension}`;
  }

  setExtensionVisible(isVisible: boolean): void {
    this.showText(isVisible ? this.getFullDisplayValue() : (this.baseName ?? ""));
  }

  override onFocus(event: FocusEvent): void {
    this.setExtensionVisible(false);
    super.onFocus(event);
  }

  override onBlur(event: FocusEvent): void {
    super.onBlur(event);
    if (!this.isDestroyed) this.setExtensionVisible(true);
  }

  /** A name that was emptied stays what it was. */
  protected override takeOver(): void {
    const name = this.input?.getText() ?? "";
    const old = this.baseName;
    if (!name || name === old || this.readOnly) return;
    this.baseName = name;
    this.onChange(name, old);
  }

  override onChange(name: unknown, old: unknown): void {
    const isValid = this.disabled || String(name ?? "").search(refused) < 0;
    this.setIsValid(isValid, encodeText(text("Sys.FileField.InvalidSymbols")));
    super.onChange(name, old);
  }
}
