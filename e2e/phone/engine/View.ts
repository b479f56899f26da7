// eslint-disable-next-line @typescript-eslint/no-explicit-any -- every kind of view has its own
export type Props = Record<string, any>;

/** React's object for a view, to which events are sent. */
export interface Handle {
  stateNode?: { canonical?: { currentProps: Props } };
}

/** The part that all versions of a view share. */
export interface Family {
  tag: number;
  name: string;
  handle: Handle;
}

/** One version of a native view. */
export class View {
  constructor(
    readonly family: Family,
    /** The props that the native side receives, with the style merged into them. */
    readonly props: Props,
    readonly children: View[] = [],
  ) {}

  /** Name of the native component, for example "RCTView" or "AndroidTextInput". */
  get name(): string {
    return this.family.name;
  }

  /** The props given by the component, including handlers and props that Android ignores. */
  get givenProps(): Props {
    return this.family.handle.stateNode?.canonical?.currentProps ?? {};
  }

  get isText(): boolean {
    return this.name === 'RCTText' || this.name === 'RCTVirtualText';
  }

  /** All text inside the view. */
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
