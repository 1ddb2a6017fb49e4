/** Hands out the item of the least priority; equal ones in an order that follows from the insertions alone. */
export class MinHeap<Item> {
  private readonly items: Item[] = [];
  /**
   * Runs parallel to `items`: index i holds the priority of item i, and no parent, at (i - 1) >>
   * 1, has a greater one than its children.
   */
  private readonly priorities: number[] = [];

  get size(): number {
    return this.items.length;
  }

  push(item: Item, priority: number): void {
    const { items, priorities } = this;
    let at = items.length;
    while (at > 0) {
      const parent = (at - 1) >> 1;
      // On a tie the new item stays below its parent.
      if (priorities[parent]! <= priority) break;
      items[at] = items[parent]!;
      priorities[at] = priorities[parent]!;
      at = parent;
    }
    items[at] = item;
    priorities[at] = priority;
  }

  pop(): Item | undefined {
    const { items, priorities } = this;
    const top = items[0];
    const item = items.pop();
    const priority = priorities.pop();
    // An empty heap gives undefined; a single item is both last and top, so nothing has to sink.
    if (item === undefined || priority === undefined || items.length === 0) return top;
    let at = 0;
    for (;;) {
      let child = 2 * at + 1;
      if (child >= items.length) break;
      if (child + 1 < items.length && priorities[child + 1]! < priorities[child]!) child++;
      // With priorities [1, 3, 2], 1 goes out, 2 comes off the end and, as 2 <= 3, settles at the
      // root.
      if (priority <= priorities[child]!) break;
      items[at] = items[child]!;
      priorities[at] = priorities[child]!;
      at = child;
    }
    items[at] = item;
    priorities[at] = priority;
    return top;
  }
}
