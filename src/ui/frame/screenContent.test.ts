import { createElement as el, Fragment, type ReactNode } from 'react';
import { expect, it } from 'vitest';
import { hasVerticalScroller } from './screenContent';

type BoxProps = { horizontal?: boolean; children?: ReactNode };
const Scroll = (_props: BoxProps) => null;
const Dialog = (_props: BoxProps) => null;
const Box = (_props: BoxProps) => null;
const kinds = { scrollers: new Set<unknown>([Scroll]), modals: new Set<unknown>([Dialog]) };

it.each<[string, ReactNode, boolean]>([
  ['a form', ['text', el(Box, { key: 1 })], false],
  ['a scroller among others', [el(Box, { key: 1 }), false, el(Scroll, { key: 2 })], true],
  ['a scroller deep inside', el(Fragment, null, el(Box, null, el(Box, null, el(Scroll)))), true],
  ['a sideways scroller', el(Scroll, { horizontal: true }), false],
  ['a scroller in a sideways one', el(Scroll, { horizontal: true }, el(Scroll)), true],
  ['a scroller in a dialog', el(Dialog, null, el(Scroll)), false],
])("detects whether a screen's content scrolls vertically: %s", (_name, content, found) => {
  expect(hasVerticalScroller(content, kinds)).toBe(found);
});
