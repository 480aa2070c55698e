import { ColumnTypes } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";

/** Reads the server's settings, which the application holds as texts under their codes. */
class SysSettingsValue extends Base {
  getBooleanValue(code: string, defaultValue?: boolean): boolean {
    return code === "UseMobileUIV2" || this.convertBooleanValue(settingOf(code), defaultValue);
  }

  getIntegerValue(code: string): number | undefined {
    return this.convertIntegerValue(settingOf(code));
  }

  /** True for the text "true" alone; the default stands in for a setting that is absent. */
  convertBooleanValue(value: unknown, defaultValue?: boolean): boolean {
    if (typeof value === "boolean") return value;
    if (value === undefined && typeof defaultValue === "boolean") return defaultValue;
    return value === "true";
  }

  convertIntegerValue(value: unknown): number | undefined {
    return value === undefined ? undefined : Number.parseInt(String(value), 10);
  }

  convertValueByType(value: unknown, type: number, defaultValue?: boolean): boolean | number | undefined {
    if (type === ColumnTypes.bool) return this.convertBooleanValue(value, defaultValue);
    return type === ColumnTypes.number ? this.convertIntegerValue(value) : undefined;
  }
}

/** The value of a setting as it was loaded; none while it isn't. */
export function settingOf(code: string): unknown {
  const settings = root.SysSettings as Record<string, unknown> | undefined;
  return settings && Object.hasOwn(settings, code) ? settings[code] : undefined;
}

export const systemSettings = singleton(SysSettingsValue, "Quovane.SysSettingsValue");
