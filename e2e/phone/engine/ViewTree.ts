import { type Family, type Handle, type Props, View } from './View';

export const WINDOW = { width: 412, height: 915 };
export const PIXEL_RATIO = 2.625;
const ROW_HEIGHT = 60;

/** React's reference to a view. It is an empty object, like the real ones, because worklets copy it. */
export type Node = object;

/** Simulates the native side of one type of view. */
interface ViewCounterpart {
  /** Called when a view has been added or its props have changed. */
  shown?(view: View, before: View | undefined): void;
  command?(view: View, name: string, args: unknown[]): void;
}

interface Surroundings {
  later(work: () => void): void;
  fail(problem: string): void;
  adopt<Value>(value: Value): Value;
}

/** Returns an approximate layout: a view is as wide as the window, and fills it or stacks its children. */
export function frameOf({ name, props, children }: View, index = 0) {
  const given = (size: unknown, otherwise: number) => (typeof size === 'number' ? size : otherwise);
  const fills = props.flex > 0 || (props.top === 0 && props.bottom === 0) || name === 'RCTScrollView';
  return {
    x: 0,
    y: fills ? 0 : index * ROW_HEIGHT,
    width: given(props.width, WINDOW.width),
    height: given(props.height, fills ? WINDOW.height : Math.max(1, children.length) * ROW_HEIGHT),
  };
}

/** The views that React has mounted. Also sends events to React. */
export class ViewTree {
  roots: View[] = [];
  readonly counterparts = new Map<string, ViewCounterpart>();
  private mounted = new Map<Family, { view: View; frame: string }>();
  private readonly nodes = new WeakMap<Node, View>();
  private dispatch?: (handle: Handle, type: string, event: object) => void;
  /** True while an event is being sent. React renders the changes it causes immediately, others later. */
  private isSending = false;

  constructor(private readonly around: Surroundings) {}

  /** Returns the present version of all views of one kind, also of those on covered screens. */
  named(name: string): View[] {
    return [...this.mounted.values()].map(({ view }) => view).filter((view) => view.name === name);
  }

  byTag(tag: number): View | undefined {
    return [...this.mounted.values()].find(({ view }) => view.family.tag === tag)?.view;
  }

  of(node: Node): View {
    return this.nodes.get(node)!;
  }

  isMounted(view: View): boolean {
    return this.mounted.has(view.family);
  }

  /** Sends React an event of a view, as in `send(view, 'topChange', { text })`. */
  send(view: View, type: string, event: object = {}): void {
    const { handle, tag } = view.family;
    this.isSending = true;
    if (this.isMounted(view)) this.dispatch?.(handle, type, this.around.adopt({ target: tag, ...event }));
    this.isSending = false;
  }

  clear(): void {
    this.commit([]);
  }

  private nodeFor(view: View): Node {
    const node = this.around.adopt({});
    this.nodes.set(node, view);
    return node;
  }

  private commit(roots: View[]): void {
    const before = this.mounted;
    this.roots = roots;
    this.mounted = new Map();
    const visit = (view: View, index: number, parent?: View) => {
      const known = before.get(view.family);
      const layout = view.props.onLayout ? frameOf(view, index) : null;
      const frame = layout ? JSON.stringify(layout) : '';
      this.mounted.set(view.family, { view, frame });
      if (layout && frame !== known?.frame) this.around.later(() => this.send(view, 'topLayout', { layout }));
      if (view.name === 'RCTRawText' && !known && !parent?.isText && parent?.name !== 'AndroidTextInput') {
        this.around.fail(
          `Text outside <Text>: ${JSON.stringify(view.text)}, in a view with "${parent?.text.slice(0, 60)}"`,
        );
      }
      const counterpart = this.counterparts.get(view.name);
      if (counterpart && known?.view !== view)
        this.around.later(() => counterpart.shown?.(view, known?.view));
      view.children.forEach((child, place) => visit(child, place, view));
    };
    roots.forEach((root) => visit(root, 0));
  }

  /** Creates the global `nativeFabricUIManager`. */
  uiManager() {
    const ignore = () => undefined;
    return {
      createNode: (tag: number, name: string, _root: number, props: Props | null, handle: Handle) =>
        this.nodeFor(new View({ tag, name, handle }, props ?? {})),
      cloneNodeWithNewProps: (node: Node, props: Props) => this.nodeFor(this.of(node).clone(props)),
      cloneNodeWithNewChildren: (node: Node) => this.nodeFor(this.of(node).clone({}, [])),
      cloneNodeWithNewChildrenAndProps: (node: Node, props: Props) =>
        this.nodeFor(this.of(node).clone(props, [])),
      appendChild: (parent: Node, child: Node) => void this.of(parent).children.push(this.of(child)),
      createChildSet: () => [],
      appendChildToSet: (set: View[], child: Node) => void set.push(this.of(child)),
      completeRoot: (_root: number, set: View[]) => this.commit(set),
      registerEventHandler: (dispatch: ViewTree['dispatch']) => void (this.dispatch = dispatch),
      dispatchCommand: (node: Node, name: string, args: unknown[]) =>
        this.counterparts.get(this.of(node).name)?.command?.(this.of(node), name, args),
      findShadowNodeByTag_DEPRECATED: (tag: number) => {
        const view = this.byTag(tag);
        return view && this.nodeFor(view);
      },
      setIsJSResponder: ignore,
      setNativeProps: ignore,
      sendAccessibilityEvent: ignore,
      configureNextLayoutAnimation: ignore,
      unstable_DefaultEventPriority: 0,
      unstable_DiscreteEventPriority: 1,
      unstable_ContinuousEventPriority: 2,
      unstable_IdleEventPriority: 3,
      unstable_getCurrentEventPriority: () => (this.isSending ? 1 : 0),
    };
  }
}
