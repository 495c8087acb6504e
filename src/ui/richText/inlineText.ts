/**
 * Draws the marked-up spans of a line: emphasis, code, links and mentions. Plain text stays a
 * plain string, so that most messages are one text and nothing more.
 */
import { createElement, type ReactNode } from 'react';
import { type StyleProp, Text, type TextProps, type TextStyle } from 'react-native';
import type { InlineNode } from '#/model/text/inlineMarkdown';
import { type Mentionable, splitMentions } from '#/model/text/mentions';
import { LinkText } from './LinkText';
import type { TextLook } from './textLook';

/** What spans need to know of the text around them. */
export interface TextSetting {
  look: TextLook;
  people: readonly Mentionable[];
  /** Links are shown, but cannot be opened. */
  hasPlainLinks?: boolean;
  onLinkMenu?(href: string): void;
}

/** Spans are passed as separate children, so they need no keys. */
export function textRun(
  nodes: readonly InlineNode[],
  setting: TextSetting,
  style: StyleProp<TextStyle>,
  more?: TextProps & { end?: string },
): ReactNode {
  const { end, ...props } = more ?? {};
  const spans = nodes.flatMap((node) => drawSpan(node, setting));
  return createElement(Text, { ...props, style }, ...spans, end);
}

function drawSpan(node: InlineNode, setting: TextSetting): ReactNode | ReactNode[] {
  const { look, onLinkMenu } = setting;
  switch (node.t) {
    case 'text':
      return withMentions(node.v, setting);
    case 'code':
      return createElement(Text, { style: look.inlineCode }, node.v);
    case 'link':
      if (setting.hasPlainLinks) return node.v;
      return createElement(
        LinkText,
        { link: node.link, style: look.link, onMenu: onLinkMenu },
        node.v,
      );
    default:
      return textRun(node.children, setting, look[node.t]);
  }
}

function withMentions(text: string, { people, look }: TextSetting): ReactNode | ReactNode[] {
  if (people.length === 0 || !text.includes('@')) return text;
  return splitMentions(text, people).map((span) =>
    span.userId ? createElement(Text, { style: look.mention }, span.text) : span.text,
  );
}
