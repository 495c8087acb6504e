/** What a kind of message supplies in order to be shown as a card inside its bubble. */
import type { ComponentType, RefObject } from 'react';
import type { ViewProps } from 'react-native';
import type { Upload } from '#/chat/attachments/upload';
import type { BubbleLook } from '#/chat/bubble/bubbleLook';
import type { BubbleProps } from '#/chat/types';

/** A card puts its main command here (play, copy) when the command needs the card's own state. */
export type PrimarySlot = RefObject<(() => void) | undefined>;

export interface PrimaryAction {
  label: string;
  run(): void;
}

export interface CardProps {
  bubble: BubbleProps;
  look: BubbleLook;
  /** Opens the message menu. Controls inside the card call it on a long press. */
  onMenu?(): void;
  primary: PrimarySlot;
  /** Set while the message's attachment is being sent. */
  upload?: Upload;
  /** Reports that the message's picture exists but can't be rendered. */
  onBroken(): void;
  /** The bubble's label and actions, for a card that sets `ownsAccessibility`. */
  a11y: ViewProps;
}

export interface MessageCard {
  Content: ComponentType<CardProps>;
  /** The message's text is shown below the card. */
  hasCaption?: true;
  /** The bubble has a fixed width, which the card fills from edge to edge. */
  isFramed?: true;
  /** The card's controls must be reachable one by one, so it applies `a11y` to one of its views. */
  ownsAccessibility?: true;
  /** What a screen reader's "activate" does. Without one it replies. */
  primaryAction?(bubble: BubbleProps, slot: PrimarySlot): PrimaryAction | undefined;
}
