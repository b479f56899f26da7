import { Children, isValidElement, type ReactElement, type ReactNode } from 'react';

type AnyProps = { children?: ReactNode; horizontal?: boolean | null };

/** `scrollers`: components that scroll. `modals`: components that are drawn outside of their screen. */
type ContentKinds = { scrollers: ReadonlySet<unknown>; modals: ReadonlySet<unknown> };

export function isVerticalScroller(
  node: ReactNode,
  { scrollers }: ContentKinds,
): node is ReactElement<AnyProps> {
  return isValidElement<AnyProps>(node) && scrollers.has(node.type) && !node.props.horizontal;
}

/** Searches the given elements and their children. What a component renders itself isn't searched. */
export function hasVerticalScroller(content: ReactNode, kinds: ContentKinds): boolean {
  return Children.toArray(content).some((node) => {
    if (!isValidElement<AnyProps>(node) || kinds.modals.has(node.type)) return false;
    const { children } = node.props;
    return isVerticalScroller(node, kinds) || hasVerticalScroller(children, kinds);
  });
}
