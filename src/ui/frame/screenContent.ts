import { Children, isValidElement, type ReactElement, type ReactNode } from 'react';

type AnyProps = { children?: ReactNode; horizontal?: boolean | null };

/** What counts as a scroller, and what is drawn apart from the screen that writes it down. */
type ContentKinds = { scrollers: ReadonlySet<unknown>; modals: ReadonlySet<unknown> };

export function isVerticalScroller(
  node: ReactNode,
  { scrollers }: ContentKinds,
): node is ReactElement<AnyProps> {
  return isValidElement<AnyProps>(node) && scrollers.has(node.type) && !node.props.horizontal;
}

/** Looks through the elements as they are written down; what a component draws inside itself stays unseen. */
export function hasVerticalScroller(content: ReactNode, kinds: ContentKinds): boolean {
  return Children.toArray(content).some((node) => {
    if (!isValidElement<AnyProps>(node) || kinds.modals.has(node.type)) return false;
    const { children } = node.props;
    return isVerticalScroller(node, kinds) || hasVerticalScroller(children, kinds);
  });
}
