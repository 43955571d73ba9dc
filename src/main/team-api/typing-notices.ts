/** After this long without a new notice nobody writes any more. */
const TYPING_MS = 5000;

interface Notice {
  readonly target: string;
  readonly end: NodeJS.Timeout;
}

/** To whom each device is writing now. */
export class TypingNotices<Device extends { readonly memberId: string }> {
  readonly #notices = new Map<Device, Notice>();
  readonly #changed: (device: Device, before: string | null, now: string | null) => void;

  constructor(changed: (device: Device, before: string | null, now: string | null) => void) {
    this.#changed = changed;
  }

  set(device: Device, target: string | null): void {
    const before = this.#notices.get(device);
    clearTimeout(before?.end);
    if (target === null) this.#notices.delete(device);
    else this.#notices.set(device, { target, end: setTimeout(() => this.set(device, null), TYPING_MS).unref() });
    if ((before?.target ?? null) !== target) this.#changed(device, before?.target ?? null, target);
  }

  /** What the member writes to, on the first device that does. */
  targetOf(memberId: string): string | null {
    for (const [device, { target }] of this.#notices) if (device.memberId === memberId) return target;
    return null;
  }

  /** Whether the member writes to them on another device too. */
  isAlsoOn(other: Device, target: string): boolean {
    for (const [device, notice] of this.#notices) {
      if (device !== other && device.memberId === other.memberId && notice.target === target) return true;
    }
    return false;
  }
}
