import { platform } from "#core/platform/platform";
import { system } from "#core/platform/system";
import { KeyCodes } from "#core/vocabulary/enums";
import { Analytics } from "#device/facades/analytics";
import { plugin } from "#device/plugins/bridge";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Delay } from "#toolkit/timers";
import type { Component } from "../component";
import { domEventName, type Gesture } from "../gestures";
import { controlUtils } from "../helpers/controlUtils";
import { keyboard } from "../keyboard";
import { setAttribute } from "../nodes";
import { type EnterKey, labelEnterKey, nextInput } from "./enterKey";
import { Field, type LabelAlign } from "./field";
import { FieldInput } from "./fieldInput";

/** How long the pressed look stays after the finger has left. */
const pressedFor = 300;

/**
 * A field in which the user types one line. Raises "keyup", "paste", "focus", "blur" and "action", the keyboard's action
 * key, with itself and the browser's event, and "clearicontap". "change" comes when the typed text is taken over: on
 * leaving the field, on Enter, on a tap on the clear icon of a field that hasn't the focus.
 */
@published("Quovane.field.Text", { type: "textfield" })
export class TextField extends options(Field, {
  component: { type: "text" },
  labelAlign: "top" as LabelAlign,
  placeHolder: null as string | null,
  /** Follows the placeholder of a required field, or else its label. */
  requiredSymbol: "*",
  clearIcon: true,
  /** Whether the clear icon shows whenever there is a value, not only while the field has the focus. */
  isClearIconStatic: false,
  pressingCls: "x-pressing",
  /** Whether the first letter becomes a capital where the keyboard doesn't see to it. */
  autoCapitalize: true,
  /** Covers the input, so that a tap doesn't open the keyboard but runs `onMaskTap`. */
  useMask: false,
  /**
   * What the keyboard's Enter key is for. It leads to the next field and ends the last one, unless it searches or goes on
   * to what the fields were filled in for: who hears "action" or "keyup" does that.
   */
  enterKey: null as EnterKey | null,
}) {
  private isCapitalNext = false;
  private isEnterDown = false;
  /** Whether a finger has just touched the text, and puts the caret there. */
  private isPressed = false;
  private readonly release = new Delay(() => {
    this.isPressed = false;
    this.removeCls(this.pressingCls);
  });
  private readonly caretDelay = new Delay(() => {
    const input = this.inputElement as HTMLInputElement | null;
    // A text selected meanwhile stays selected.
    if (input?.selectionStart === input?.selectionEnd) this.moveCaretToEnd();
  });
  private readonly onKeyboardHide = () => this.blur();

  override initialize(): void {
    super.initialize();
    this.updateEmptyCls();
    // Listeners stand around the component, which may be replaced.
    const hear = <E extends Event>(name: string, handle: (event: E) => void) =>
      this.outerElement.addEventListener(name, (event) => {
        // What covers the input is touched in its place.
        const isOfInput = event.target === this.inputElement || event.target === this.input?.maskElement;
        if (isOfInput && !this.isDestroyed) handle.call(this, event as E);
      });
    hear("keydown", (event: KeyboardEvent) => this.onKeyDown(event));
    hear("keyup", (event: KeyboardEvent) => this.onKeyUp(event));
    hear("beforeinput", (event: InputEvent) => this.onBeforeInput(event));
    hear("input", (event: InputEvent) => this.onInput(event));
    hear("change", () => this.takeOver());
    hear("focusin", (event: FocusEvent) => this.onFocus(event));
    hear("focusout", (event: FocusEvent) => this.onBlur(event));
    hear(domEventName("touchstart"), (event: Gesture) => this.onPress(event));
    hear(domEventName("touchend"), () => this.release.start(pressedFor));
    this.outerElement.addEventListener(domEventName("tap"), (event) => this.onOuterTap(event as Gesture));
    this.own(() => {
      this.release.cancel();
      this.caretDelay.cancel();
      this.stopHearingKeyboard();
    });
  }

  get input(): FieldInput | null {
    return this.component instanceof FieldInput ? this.component : null;
  }

  override updateComponent(component: Component | null, old?: Component | null): void {
    super.updateComponent(component, old);
    if (!old) return;
    this.updateEnterKey(this.enterKey);
    this.updatePlaceHolder();
    this.showValue();
  }

  updateUseMask(useMask: boolean): void {
    this.input?.setConfig({ useMask });
  }

  updateEnterKey(enterKey: EnterKey | null): void {
    this.input?.setConfig({ enterKey });
  }

  // Value

  /** The text in the input as it is now; the value given while that text still stands for it. */
  getValue(): unknown {
    const value = this.readOption("value");
    const shown = this.input?.getText();
    return shown === undefined || shown === textOf(value) ? value : shown;
  }

  setValue(value: unknown): this {
    this.keepOption("value", value);
    this.showValue();
    return this;
  }

  override updateValue(value: unknown, old: unknown): void {
    this.showValue();
    super.updateValue(value, old);
  }

  /** Writes the value kept into the input. */
  protected showValue(): void {
    this.showText(textOf(this.readOption("value")));
  }

  protected showText(text: string): void {
    this.input?.setText(text);
    this.updateEmptyCls();
  }

  protected updateEmptyCls(): void {
    const isEmpty = this.isEmpty();
    this.element.toggleCls("x-empty", isEmpty);
    if (isEmpty || this.isClearIconStatic) this.showClearIcon(false);
  }

  protected isEmpty(): boolean {
    return !this.input?.getText();
  }

  /** Makes the typed text the value, which raises "change" when it differs; also as the field is left. */
  protected takeOver(_isLeaving = false): void {
    this.dropEndBlanks();
    const value = this.getValue();
    if (value !== this.readOption("value")) this.setValue(value);
  }

  /** Keyboards add a blank to each word that they suggest. It goes with the last one, when the user is done with the line. */
  private dropEndBlanks(): void {
    const { input, inputElement } = this;
    if (!input || this.takesLines || (inputElement as HTMLInputElement).type === "password") return;
    const isDone = this.isEnterDown || document.activeElement !== inputElement;
    if (isDone && input.getText() !== textOf(this.readOption("value"))) this.showText(input.getText().trim());
  }

  /** Whether the user has typed something that isn't taken over yet. */
  isBeingTyped(): boolean {
    const isFocused = document.activeElement === this.inputElement;
    return isFocused && this.input?.getText() !== textOf(this.readOption("value"));
  }

  /** Whether the browser can make sense of what was typed: a number input may hold a text that is none. */
  getIsValidInput(): boolean {
    return (this.inputElement as HTMLInputElement | null)?.validity?.valid ?? true;
  }

  // Placeholder and clear icon

  updatePlaceHolder(): void {
    const { placeHolder } = this;
    const mark = (this.required && this.marksRequired && this.requiredSymbol) || null;
    const isText = typeof placeHolder === "string";
    this.input?.setConfig({ placeHolder: mark && isText ? `${placeHolder} ${mark}` : placeHolder });
    setAttribute(this.labelElement, "data-mark", isText ? null : mark);
    this.inputChanged();
  }

  override updateRequired(required: boolean): void {
    super.updateRequired(required);
    this.updatePlaceHolder();
  }

  updateMarksRequired(_marksRequired: boolean, old?: boolean): void {
    if (old !== undefined) this.updatePlaceHolder();
  }

  protected override getAccessibleInputName(): string | null {
    return this.accessibleName ?? this.placeHolder;
  }

  protected override describeInput(): void {
    super.describeInput();
    this.showClearIcon();
  }

  updateClearIcon(): void {
    this.showClearIcon();
  }

  /** Shows the clear icon if there is something to clear and it may show now. Several lines are no slip: they have none. */
  showClearIcon(isShowOnFocus = false): void {
    const canShow = this.clearIcon && !this.takesLines && !this.readOnly && !this.disabled && !this.isEmpty();
    if (!canShow) this.hideClearIcon();
    else if (this.isClearIconStatic || isShowOnFocus) this.input?.setClearIconVisible(true);
  }

  hideClearIcon(): void {
    this.input?.setClearIconVisible(false);
  }

  private onOuterTap(event: Gesture): void {
    const target = event.target as Element;
    if (this.input?.clearElement?.contains(target)) {
      event.stop();
      this.onClearIconTap(event);
    } else if (this.input?.maskElement === target) this.onMaskTap(event);
  }

  onMaskTap(_event: Gesture): void {}

  onClearIconTap(event: Gesture): void {
    Analytics.trackEvent({ eventName: "Tap", properties: { control: "clear-icon", itemId: this.itemId } });
    if (document.activeElement === this.inputElement) this.typeAnew("");
    else {
      this.showText("");
      this.takeOver(true);
    }
    this.fire("clearicontap", this, event);
  }

  // Keys

  /** Whether Enter begins a new line. */
  protected get takesLines(): boolean {
    return this.inputElement instanceof HTMLTextAreaElement;
  }

  onKeyDown(event: KeyboardEvent): void {
    if (event.keyCode !== KeyCodes.Enter || this.takesLines) return;
    this.isEnterDown = true;
    this.takeOver();
    this.fire("action", this, event);
  }

  onKeyUp(event: KeyboardEvent & { inputType?: string }): void {
    this.capitalize();
    this.fire("keyup", this, event);
    if (this.isDestroyed) return;
    this.showClearIcon(true);
    if (platform.isIOS && event.inputType === "insertText") this.caretDelay.start(300);
    if (this.isEnterDown && event.keyCode === KeyCodes.Enter) this.onEnter();
  }

  /** Only now that the key is up, or the next field would hear of it, too. Whoever heard of it may have moved the focus. */
  private onEnter(): void {
    const { inputElement } = this;
    if (!inputElement || document.activeElement !== inputElement) return;
    const next = this.enterKey ? null : nextInput(inputElement);
    if (!next) return void this.blur();
    labelEnterKey(next);
    next.focus();
  }

  /** What a text that is typed or pasted becomes as it goes in. */
  protected suitText(text: string): string {
    return text;
  }

  /** Replaces the text as the user would, who can then take that back. */
  protected typeAnew(text: string): void {
    (this.inputElement as HTMLInputElement | null)?.select();
    document.execCommand(text ? "insertText" : "delete", false, text);
  }

  /** The browser can take back what goes in like this. */
  onBeforeInput(event: InputEvent): void {
    const text = event.data ?? "";
    const suited = this.suitText(text);
    if (suited === text || !event.cancelable) return;
    event.preventDefault();
    document.execCommand("insertText", false, suited);
    if (event.inputType === "insertFromPaste") this.onPaste(event);
  }

  /** Words that are dictated or suggested come without a key. */
  onInput(event: InputEvent): void {
    this.updateEmptyCls();
    this.showClearIcon(true);
    // What was missing is being typed.
    const wasMissing = !this.getIsValid() && textOf(this.readOption("value")) === "";
    if (wasMissing && !this.isEmpty()) this.setIsValid(true);
    if (event.inputType === "insertFromPaste") this.onPaste(event);
  }

  private onPaste(event: InputEvent): void {
    this.fire("paste", this, event);
  }

  private capitalize(): void {
    const input = this.inputElement as HTMLInputElement | null;
    if (!this.isCapitalNext || !this.autoCapitalize || !input?.value || controlUtils.isAutoCapitalizingSupported())
      return;
    this.isCapitalNext = false;
    const capital = input.value.charAt(0).toUpperCase() + input.value.slice(1);
    if (capital === input.value) return;
    const caret = input.selectionStart;
    input.value = capital;
    if (caret !== null) input.setSelectionRange(caret, caret);
  }

  // Focus

  /** Gives it the focus. On Android the keyboard may have to be asked for. */
  focus(forceShowKeyboard = false): this {
    if (forceShowKeyboard && platform.isAndroid) plugin("QVSoftKeyBoard").show?.();
    this.inputElement?.focus();
    return this;
  }

  blur(): this {
    this.inputElement?.blur();
    return this;
  }

  onFocus(event: FocusEvent): void {
    keyboard.ActiveElement = this.inputElement;
    keyboard.showIfNeeded();
    keyboard.follow();
    if (this.inputElement) labelEnterKey(this.inputElement);
    this.addCls("x-field-focused");
    this.fire("focus", this, event);
    if (this.isDestroyed) return;
    this.isCapitalNext = this.isEmpty();
    if (!this.isPressed || !this.hasLines()) {
      // A key selects the text unasked; a script that gives the focus may have selected what it is about to replace.
      if ((event as { sourceCapabilities?: object | null }).sourceCapabilities !== null) this.moveCaretToEnd();
      // Only afterwards does the browser put the caret under the finger, or select the text as it was asked to.
      this.caretDelay.start(0);
    }
    this.showClearIcon(true);
    event.stopPropagation();
    event.preventDefault();
    if (platform.isAndroid) environment.windowEvents.addEventListener("native.keyboardhide", this.onKeyboardHide);
  }

  onBlur(event: FocusEvent): void {
    keyboard.ActiveElement = null;
    keyboard.hideIfNeeded();
    this.stopHearingKeyboard();
    this.isEnterDown = false;
    this.removeCls("x-field-focused");
    this.takeOver(true);
    this.fire("blur", this, event);
    if (!this.isDestroyed && !this.isClearIconStatic) this.hideClearIcon();
  }

  private stopHearingKeyboard(): void {
    environment.windowEvents.removeEventListener("native.keyboardhide", this.onKeyboardHide);
  }

  /** Whether the text takes more than one line: then the caret stays where the finger puts it. */
  protected hasLines(): boolean {
    return false;
  }

  /** Whether the text begins above that place in the window: a finger on the label puts the caret nowhere. */
  protected hasTextAt(_y: number): boolean {
    return true;
  }

  protected moveCaretToEnd(): void {
    const input = this.inputElement as HTMLInputElement | null;
    try {
      input?.setSelectionRange(input.value.length, input.value.length);
    } catch {
      // Inputs of some types, such as e-mail, keep the caret to themselves.
    }
  }

  private onPress({ pageY }: Gesture): void {
    this.release.cancel();
    this.isPressed = this.hasTextAt(pageY - window.scrollY);
    this.addCls(this.pressingCls);
    if (this.inputElement) labelEnterKey(this.inputElement);
    if (platform.isIOS && system.major < 13 && !this.useMask) this.focus();
  }
}

function textOf(value: unknown): string {
  return value === null || value === undefined ? "" : String(value);
}
