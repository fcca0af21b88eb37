/**
 * Adds up amounts as on paper: whole cents are counted, so that binary fractions can't become some however many amounts
 * there are. What else numbers hold is added beside them with its remainder.
 */
export class Sum {
  private cents = 0
  private readonly others = new Remainders()

  add(value: number): void {
    const cents = Math.round(value * 100)
    const sum = this.cents + cents
    if (cents / 100 === value && Math.abs(sum) <= Number.MAX_SAFE_INTEGER) this.cents = sum
    else this.others.add(value)
  }

  get total(): number {
    const cents = this.cents / 100
    const others = this.others.total
    if (others === 0) return cents
    const total = cents + others
    // Larger ones have no digits beside their cents in which traces could show.
    return Math.abs(total) < 1e12 ? Number(total.toPrecision(15)) : total
  }
}

/** Carries along what a sum had no room for. */
class Remainders {
  private sum = 0
  private lost = 0

  add(value: number): void {
    const next = this.sum + value
    this.lost += Math.abs(this.sum) < Math.abs(value) ? value - next + this.sum : this.sum - next + value
    this.sum = next
  }

  get total(): number {
    return Number.isFinite(this.sum) ? this.sum + this.lost : this.sum
  }
}

export function sumUp(values: Iterable<number>): number {
  const sum = new Sum()
  for (const value of values) sum.add(value)
  return sum.total
}
