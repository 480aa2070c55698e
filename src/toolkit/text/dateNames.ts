/** The names that the date formats write and read. They are English until the application installs others. */
export interface DateNames {
  /** Seven short names from Sunday, then seven full ones. */
  days: readonly string[];
  months: readonly string[];
  shortMonths: readonly string[];
}

const days = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"];
const months = [
  "January",
  "February",
  "March",
  "April",
  "May",
  "June",
  "July",
  "August",
  "September",
  "October",
  "November",
  "December",
];

export const dateNames: DateNames = {
  days: [...days.map((name) => name.slice(0, 3)), ...days],
  months,
  shortMonths: months.map((name) => name.slice(0, 3)),
};

export function setDateNames(names: Partial<DateNames>): void {
  Object.assign(dateNames, names);
}
