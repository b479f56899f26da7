import { pathWithParams } from '@/core/navigation/routeParams';

import { FRAME_MS } from './engine/Clock';
import type { Engine } from './engine/Engine';
import type { View } from './engine/View';
import type { NativeSide } from './native';
import {
  fits,
  isInput,
  isNamed,
  type Name,
  reachable,
  type Shown,
  shownViews,
  takesTouches,
  writingOf,
} from './screen';

/** All durations refer to the phone's clock. */

const TAP_MS = 60;
const LONG_PRESS_MS = 900;
/** Pause after each step, long enough for a dialog to close and a screen to open. */
const PAUSE_MS = 600;
const LOOK_EVERY_MS = 100;
const LONGEST_WAIT_MS = 30_000;

/** Matches a warning that is logged at every start: the feature flags keep their defaults. */
const HARMLESS = /Could not access feature flag/;

const holds = (name: Name, text: string) =>
  typeof name === 'string' ? text.includes(name) : name.test(text);

/** Simulates the user. Every step waits for what it needs, and fails as soon as the app has a problem. */
export class Driver {
  private readonly allowed = [HARMLESS];

  constructor(
    private readonly engine: Engine,
    readonly alerts: NativeSide['alerts'],
    private readonly globals: object,
  ) {}

  /** The phone's time. */
  get now(): number {
    return this.engine.clock.now;
  }

  /** All that the app has logged. */
  get log(): string[] {
    return this.engine.log;
  }

  /** Starts the app; one that runs is ended first. What it has stored stays. */
  async start(): Promise<void> {
    await this.stop();
    this.engine.start(this.globals);
    await this.until(() => this.texts().length > 0, 'the first screen');
    await this.wait(PAUSE_MS);
  }

  stop(): Promise<void> {
    return this.engine.stop();
  }

  /** Opens a route, with parameters as a screen passes them. */
  async open(path: string, params?: object): Promise<void> {
    this.engine.emitDeviceEvent('url', { url: `kelvane:/${params ? pathWithParams(path, params) : path}` });
    await this.wait(PAUSE_MS);
  }

  /** Presses what has this text, label or test id: of several the last, which lies on top. */
  async press(name: Name, { forMs = TAP_MS } = {}): Promise<void> {
    const inAlert = () => this.alerts.buttons().find(({ text }) => fits(name, text));
    const target = await this.until(() => inAlert() ?? this.find(name, takesTouches), `${name} to press`);
    if ('press' in target) {
      target.press();
    } else if (target.name === 'AndroidSwitch') {
      this.engine.views.send(target, 'topChange', { value: !target.props.on });
    } else {
      this.touch(target, 'topTouchStart');
      await this.wait(forMs);
      this.touch(target, 'topTouchEnd');
    }
    await this.wait(PAUSE_MS);
  }

  pressLong(name: Name): Promise<void> {
    return this.press(name, { forMs: LONG_PRESS_MS });
  }

  async drag(name: Name, { x = 0, y = 0 }): Promise<void> {
    const steps = 10;
    const view = await this.until(() => this.find(name), `${name} to drag`);
    this.touch(view, 'topTouchStart');
    for (let step = 1; step <= steps; step++) {
      await this.wait(3 * FRAME_MS);
      this.touch(view, 'topTouchMove', (x * step) / steps, (y * step) / steps);
    }
    this.touch(view, 'topTouchEnd', x, y);
    await this.wait(PAUSE_MS);
  }

  /** Replaces the text of the input with this label or placeholder; with `submit`, the keyboard's key follows. */
  async type(name: Name, text: string, { submit = false } = {}): Promise<void> {
    const { views } = this.engine;
    const input = await this.until(() => this.find(name, ({ view }) => isInput(view)), `the input ${name}`);
    const set: unknown[] = [];
    views.counterparts.set(input.name, { command: (_view, _name, [, given]) => void set.push(given) });
    views.send(input, 'topFocus');
    let count = input.props.mostRecentEventCount ?? 0;
    const enter = (entry: string) => views.send(input, 'topChange', { text: entry, eventCount: ++count });
    enter(text.slice(0, -1));
    await this.wait(TAP_MS);
    enter(text);
    // The key can come before the last letter is drawn.
    if (submit) views.send(input, 'topSubmitEditing', { text });
    await this.wait(TAP_MS);
    // The input was reset in between, which makes a real keyboard lose the word being typed.
    if (set.includes(text)) this.engine.fail(`"${text}", typed into ${name}, was removed and set again`);
    views.send(input, 'topBlur');
    await this.wait(PAUSE_MS);
  }

  /** Chooses a value in a dropdown, which is found by the beginning of its label. */
  async choose(label: string, value: string): Promise<void> {
    await this.press(new RegExp(`^${label}`));
    await this.press(value);
  }

  /** Presses Android's back button. */
  async back(): Promise<void> {
    if (this.alerts.isOpen()) this.alerts.dismiss();
    else this.engine.emitDeviceEvent('hardwareBackPress');
    await this.wait(PAUSE_MS);
  }

  /** Returns all texts on the screen, from top to bottom. */
  texts(): string[] {
    return [...this.shown().map(({ view }) => writingOf(view)), ...this.alerts.texts()].filter(Boolean);
  }

  /** Returns the addresses of the pictures on the screen. */
  images(): string[] {
    return this.shown().flatMap(({ view }) => view.imageUri ?? []);
  }

  /** Returns the views on the screen with this text, label or test id, for a look at their `props`. */
  views(name: Name): View[] {
    return this.shown()
      .map(({ view }) => view)
      .filter((view) => isNamed(view, name));
  }

  /** Counts the native views of a kind, including those on covered screens. */
  countNative(name: string): number {
    const count = (views: readonly View[]): number =>
      views.reduce((sum, view) => sum + Number(view.name === name) + count(view.children), 0);
    return count(this.engine.views.roots);
  }

  /** Waits until a text on the screen holds this. */
  async sees(name: Name): Promise<void> {
    await this.until(() => this.texts().some((text) => holds(name, text)), `the text ${name}`);
  }

  /** Waits until no text on the screen contains this. */
  async seesNo(name: Name): Promise<void> {
    await this.until(() => !this.texts().some((text) => holds(name, text)), `the text ${name} to go`);
  }

  /** Waits for a message with this text and closes it. */
  async confirms(message: Name): Promise<void> {
    await this.sees(message);
    await this.press('确定');
  }

  /** Waits until `look` returns a value, and returns it. */
  async until<Found>(look: () => Found | false | null | undefined, what = String(look)): Promise<Found> {
    for (let waited = 0; waited < LONGEST_WAIT_MS; waited += LOOK_EVERY_MS) {
      const found = look();
      if (found) return found;
      await this.wait(LOOK_EVERY_MS);
    }
    throw this.failure(`Timed out waiting for ${what}.`);
  }

  /** Advances the phone's clock, which takes hardly any real time. */
  async wait(ms: number): Promise<void> {
    await this.engine.pass(ms);
    const problems = this.engine.problems
      .splice(0)
      .filter((problem) => !this.allowed.some((line) => line.test(problem)));
    if (problems.length > 0) throw this.failure(problems.join('\n\n'));
  }

  /** Allows log lines that a test causes on purpose. Other warnings and errors make it fail. */
  allowInLog(...lines: RegExp[]): void {
    this.allowed.push(...lines);
  }

  private failure(message: string): Error {
    return new Error(`${message}\nOn the screen: ${this.texts().join(' | ')}`);
  }

  private shown(): Shown[] {
    return shownViews(this.engine.views.roots);
  }

  private find(name: Name, suits: (shown: Shown) => boolean = () => true): View | undefined {
    if (this.alerts.isOpen()) return undefined;
    return reachable(this.shown()).findLast((shown) => isNamed(shown.view, name) && suits(shown))?.view;
  }

  private touch(view: View, type: string, x = 0, y = 0): void {
    const [pageX, pageY] = [10 + x, 10 + y];
    const finger = {
      identifier: 0,
      target: view.family.tag,
      pageX,
      pageY,
      locationX: pageX,
      locationY: pageY,
      timestamp: this.now,
    };
    const touches = type === 'topTouchEnd' ? [] : [finger];
    this.engine.views.send(view, type, { ...finger, touches, changedTouches: [finger] });
  }
}
