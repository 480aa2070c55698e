/** The days around the given one, as a calendar on the wall shows them. */
export class Days {
  constructor(private readonly now: Date) {}

  /** That many days from today, at this time. */
  at(days: number, hours = 0, minutes = 0): Date {
    return new Date(this.now.getFullYear(), this.now.getMonth(), this.now.getDate() + days, hours, minutes);
  }

  /** From 0 for Monday to 6 for Sunday. */
  weekday(days: number): number {
    return (this.at(days).getDay() + 6) % 7;
  }

  /** As a column of dates keeps it. */
  date(days: number): string {
    const day = this.at(days);
    const two = (value: number) => String(value).padStart(2, "0");
    return `${day.getFullYear()}-${two(day.getMonth() + 1)}-${two(day.getDate())}`;
  }
}
