/*
 * Defines the named values that pages, lists, charts and the schedule are described with. Every
 * table is entered under its listed names for scripts and comes back frozen, and most have a union
 * type of their values beside them. Some values are numbers and others texts whose spelling
 * differs from the member's name, so code should go through the members.
 */
import { enumeration, named, type OneOf } from "./enumeration";

export const PageTypes = enumeration(
  ["Quovane.core.enums.PageType", "Quovane.PageTypes"],
  named("Grid", "Preview", "Edit", "Custom"),
);
export type PageType = OneOf<typeof PageTypes>;

/** How a field shows its value on a record page. */
export const ViewTypes = enumeration(["Quovane.core.enums.ViewType", "Quovane.ViewTypes"], {
  Preview: "preview",
  Map: "map",
  Url: "url",
  Phone: "phone",
  Email: "email",
  File: "file",
  Normal: "normal",
});
export type ViewType = OneOf<typeof ViewTypes>;

/**
 * StaticGrid and DualPage share one value, so a comparison can't tell them apart. `nameOf` gives
 * "DualPage" for it, the first member that has it, and the union type has two texts for three
 * members.
 */
export const ViewModes = enumeration(["Quovane.core.enums.ViewMode", "Quovane.ViewModes"], {
  SinglePage: "SinglePage",
  DualPage: "DualPage",
  StaticGrid: "DualPage",
});
export type ViewMode = OneOf<typeof ViewModes>;

export const PagePosition = enumeration(["Quovane.core.enums.PagePosition", "Quovane.PagePosition"], {
  Primary: 1,
  Secondary: 2,
});
export type PagePosition = OneOf<typeof PagePosition>;

/** A bit mask of what may be done with the records of a model. */
export const ChangeModes = enumeration(["Quovane.core.enums.ChangeMode", "Quovane.ChangeModes"], {
  Read: 0,
  Create: 1,
  Update: 2,
  Delete: 4,
  All: 7,
});

export const CardViewModes = enumeration(
  ["Quovane.core.enums.CardViewMode", "Quovane.CardViewModes"],
  named("Preview", "Edit"),
);
/**
 * Both texts are also values of `PageTypes`, so a card view mode fits where a page type is
 * expected, but not the other way round.
 */
export type CardViewMode = OneOf<typeof CardViewModes>;

/**
 * None is the text "none", which counts as true, so the lack of a state has to be tested by
 * comparison.
 */
export const PageState = enumeration(["Quovane.core.enums.PageState", "Quovane.PageState"], {
  None: "none",
  Default: "default",
  DataLoading: "dataloading",
  NoConnection: "noconnection",
  ServiceUnavailable: "serviceunavailable",
  DataLoadingError: "dataloadingerror",
});
export type PageState = OneOf<typeof PageState>;

/** Style classes. */
export const ActionIcons = enumeration(["Quovane.core.enums.ActionIcon", "Quovane.ActionIcons"], {
  Default: "x-action-word-icon",
  Add: "x-action-add",
  Email: "x-action-email",
  Phone: "x-action-phone",
  Meeting: "x-action-meeting",
  Copy: "x-action-copy",
  Edit: "x-action-edit",
  Sms: "x-action-sms",
  Skype: "x-action-skype",
  Delete: "x-action-delete",
  Communication: "x-action-communication",
  Address: "x-action-address",
  Activity: "x-action-activity",
  Undo: "qv-action-undo",
  SendLog: "qv-action-send-log",
  OpenRecord: "qv-action-open-record",
});

/** Component types. */
export const FilterModuleTypes = enumeration(["Quovane.core.enums.FilterModuleType", "Quovane.FilterModuleTypes"], {
  Search: "qvsearchfilter",
  Period: "qvperiodfilter",
  Lookup: "qvlookupfilter",
});
export type FilterModuleType = OneOf<typeof FilterModuleTypes>;

/**
 * The values are in capitals, but `valueNamed` looks for members: "Single" gives "SINGLE", while
 * "SINGLE" gives undefined.
 */
export const ListSelectMode = enumeration(["Quovane.core.enums.ListSelectMode", "Quovane.ListSelectMode"], {
  Single: "SINGLE",
  Simple: "SIMPLE",
  Multi: "MULTI",
});
export type ListSelectMode = OneOf<typeof ListSelectMode>;

/**
 * One table under three names. Pull is 0, so a truth test would confuse it with a state that isn't
 * set.
 */
export const PullRefreshState = enumeration(
  ["Quovane.core.enums.PullRefreshState", "Quovane.PullRefreshState", "Quovane.ListPullRefreshStates"],
  { Pull: 0, Release: 1, Loading: 2 },
);
export type PullRefreshState = OneOf<typeof PullRefreshState>;

export const FolderType = enumeration(["Quovane.core.enums.FolderType", "Quovane.FolderType"], {
  Static: 1,
  Dynamic: 2,
  Favorite: 3,
});
export type FolderType = OneOf<typeof FolderType>;

export const GridCellType = enumeration(["Quovane.core.enums.GridCellType", "Quovane.GridCellType"], {
  Text: "text",
  Title: "title",
  Link: "link",
});

/**
 * Some members and values are different words: Area stands for "areaspline" and Pipeline for
 * "funnel". Searching by a value therefore needs `nameOf`, not `valueNamed`.
 */
export const ChartType = enumeration(["Quovane.core.enums.ChartType", "Quovane.ChartType"], {
  Spline: "spline",
  Line: "line",
  Bar: "bar",
  Pie: "pie",
  Area: "areaspline",
  Pipeline: "funnel",
  Column: "column",
  Scatter: "scatter",
  Gauge: "gauge",
});
export type ChartType = OneOf<typeof ChartType>;

/** Names of classes. */
export const MapProviders = enumeration(["Quovane.core.enums.MapProvider", "Quovane.MapProviders"], {
  Google: "Quovane.GoogleMapsProvider",
  Yandex: "Quovane.YandexMapsProvider",
});

/** How many minutes a row of the schedule's grid takes. */
export const ScheduleTimeScale = enumeration(["Quovane.ScheduleTimeScale"], {
  Five: 5,
  Ten: 10,
  Fifteen: 15,
  Thirty: 30,
  Sixty: 60,
});
/**
 * Only 5, 10, 15, 30 and 60 pass the compiler. Each divides an hour evenly, so rows meet the full
 * hour: 15 gives four rows, 5 gives twelve.
 */
export type ScheduleTimeScale = OneOf<typeof ScheduleTimeScale>;
