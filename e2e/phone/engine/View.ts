// eslint-disable-next-line @typescript-eslint/no-explicit-any -- every kind of view has its own
export type Props = Record<string, any>;

/** React's side of a view: where its events go. */
export interface Handle {
  stateNode?: { canonical?: { currentProps: Props } };
}

/** What stays the same through all versions of one view. */
export interface Family {
  tag: number;
  name: string;
  handle: Handle;
}

/** One version of a native view. */
export class View {
  constructor(
    readonly family: Family,
    /** As the native side gets them, with the style spread among them. */
    readonly props: Props,
    readonly children: View[] = [],
  ) {}

  /** Of the native component: "RCTView", "AndroidTextInput". */
  get name(): string {
    return this.family.name;
  }

  /** As the component gave them, with handlers and with what Android has no use for. */
  get givenProps(): Props {
    return this.family.handle.stateNode?.canonical?.currentProps ?? {};
  }

  get isText(): boolean {
    return this.name === 'RCTText' || this.name === 'RCTVirtualText';
  }

  /** All that is written in it. */
  get text(): string {
    return this.name === 'RCTRawText' ? this.props.text : this.children.map(({ text }) => text).join('');
  }

  get imageUri(): string | undefined {
    return this.name === 'RCTImageView' ? this.props.source?.[0]?.uri : undefined;
  }

  clone(props: Props = {}, children = this.children): View {
    return new View(this.family, { ...this.props, ...props }, [...children]);
  }
}
