import { randomInt } from 'node:crypto';

interface Split {
  total: number;
  count: number;
  type: 'lucky' | 'equal';
  /** most and least of one share */
  min: number;
  max: number;
}

/** Whole amounts that add up to the total; spare units of equal ones go to the first. */
export function splitPacket({ total, count, type, min, max }: Split): number[] {
  const shares: number[] = [];
  let rest = total;
  for (let left = count; left > 0; left -= 1) {
    const even = Math.ceil(rest / left);
    let share = even;
    if (type === 'lucky' && left > 1) {
      // what the others can still take or need
      const least = Math.max(min, rest - max * (left - 1));
      const most = Math.min(max, rest - min * (left - 1), Math.max(least, 2 * even - min));
      share = randomInt(least, most + 1);
    }
    shares.push(share);
    rest -= share;
  }
  return shares;
}
