import type { Choice } from './choices';

/**
 * Finds options by parts of their labels in any order: "600 银行" finds "银行 600000". Runs of figures and of letters have
 * to stand there as they are, any other character as often as it is typed. Figures alone find values too.
 */
export function searchByParts<T extends Choice>(options: readonly T[], text: string): readonly T[] {
  const wanted = text.trim().toLowerCase();
  if (!wanted) return options;
  const parts = partsOf(wanted);
  const found = options.filter(({ label, value }) => {
    const name = String(label).toLowerCase();
    if (wanted.length === 1) return name.includes(wanted) || String(value).includes(wanted);
    return holds(name, parts) || (/^\d+$/.test(wanted) && String(value).includes(wanted));
  });
  return found.toSorted((one, other) => Number(one.value) - Number(other.value) || 0);
}

function holds(name: string, parts: readonly string[]): boolean {
  const left = partsOf(name);
  return parts.every((part) => {
    if (/^(\d+|[a-z]{2,})$/.test(part)) return name.includes(part);
    const at = left.indexOf(part);
    if (at >= 0) left.splice(at, 1);
    return at >= 0;
  });
}

function partsOf(text: string): string[] {
  return text.match(/\d+|[a-z]+|[^\da-z\s]/gu) ?? [];
}
