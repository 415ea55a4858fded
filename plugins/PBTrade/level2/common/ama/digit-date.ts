/** The parts of a text of digits, yyyyMMdd with or without a time of day behind it, whose hour may have one digit. */
export function parseDigitDate(value: unknown) {
  const text = String(value ?? '');
  const [year, month, day] = [text.slice(0, 4), text.slice(4, 6), text.slice(6, 8)];
  const time = text.slice(8).padStart(6, '0');
  const [hour, minute, second] = [time.slice(0, 2), time.slice(2, 4), time.slice(4, 6)];
  const millisecond = time.slice(6);
  const str = text && `${year}年${month}月${day}日`;
  const date = text ? new Date(+year, +month - 1, +day, +hour, +minute, +second, +millisecond) : new Date(Number.NaN);
  return { year, month, day, hour, minute, second, millisecond, str, date, dateStr: () => str };
}
