/** Places the rooms of a floor plan, by dragging or one percent at a time. */
import { useRef, useState } from 'react';
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { gestureSurface } from '#/media/gestureSurface';
import type { DashboardRoom } from '#/net/types';
import {
  changeDashboardRoom,
  type RoomBox,
  roomMeasures,
} from '#/spaces/modules/dashboards/layout';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { AppText } from '#/ui/controls/AppText';
import { Stepper } from '#/ui/controls/Stepper';
import { Heading, Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { Row } from '#/ui/layout/stacks';
import { useTheme } from '#/ui/theme/theme';
import { radius, space, TOUCH } from '#/ui/theme/tokens';

/**
 * Also the assumed width until the plan has been measured.
 */
const MAX_PLAN_WIDTH = 320;
/**
 * The visible square only; the area that takes the touch is `TOUCH` on each side.
 */
const HANDLE_SIZE = 24;
/** A narrower room has no place for a letter. */
const MIN_NAME_WIDTH = 16;
/** How far the handle's touch area reaches past the room's corner. */
const HANDLE_OVERHANG = 10;

export interface FloorEditorProps {
  title: string;
  /**
   * Names serve as React keys and as the selection, so they must differ within one plan.
   */
  rooms: readonly DashboardRoom[];
  update(room: DashboardRoom): void;
}

/**
 * Selects a room by chip or by touch, and changes it by stepper or by drag. Both ways go through
 * `changeDashboardRoom` and then `update`, so the limits are the same, and the parent keeps the
 * rooms.
 */
export function FloorEditor({ title, rooms, update }: FloorEditorProps) {
  const t = useT();
  // Holds the name and not the room, because each update replaces the room object. If the name is
  // no longer there, the first room takes over.
  const [selectedName, select] = useState<string>();
  const selected = rooms.find(({ name }) => name === selectedName) ?? rooms[0];
  if (!selected) return null;
  return (
    <Card nested>
      <Heading size="small">{title}</Heading>
      <Muted>{t('shared.modules.layoutDrag')}</Muted>
      <Plan {...{ rooms, selected, select, update }} />
      <ChipRow role="radiogroup" label={t('shared.modules.layoutRoom')}>
        {rooms.map(({ name }) => (
          <Chip
            key={name}
            role="radio"
            label={name}
            on={name === selected.name}
            onPress={() => select(name)}
          />
        ))}
      </ChipRow>
      {roomMeasures.map((measure) => {
        const field = t(`shared.modules.layout.${measure}`);
        // Steps from the current value, and `changeDashboardRoom` keeps the result inside the
        // plan: a room of width 10 at x 90 stays at 90 when increased.
        const step = (by: number) => () =>
          update(changeDashboardRoom(selected, { [measure]: selected[measure] + by }));
        return (
          <Row key={measure}>
            <AppText style={styles.fill}>{`${field} · ${formatNumber(selected[measure])}`}</AppText>
            <Stepper
              icon="minus"
              label={t('shared.modules.layoutDecrease', { field })}
              onStep={step(-1)}
            />
            <Stepper
              icon="plus"
              label={t('shared.modules.layoutIncrease', { field })}
              onStep={step(1)}
            />
          </Row>
        );
      })}
    </Card>
  );
}

interface PlanProps extends Pick<FloorEditorProps, 'rooms' | 'update'> {
  /**
   * Must be the very object from `rooms`, as the plan compares by identity to mark it.
   */
  selected: DashboardRoom;
  select(name: string): void;
}

/** Gives the responder props with which a drag changes two measures of a room. */
function useRoomDrag({ select, update }: PlanProps, planWidth: number) {
  // The room and finger position at the start of the drag. A ref keeps them through the renders
  // that the drag itself causes, and the rooms and the handle share it.
  const start = useRef<{ room: DashboardRoom; pageX: number; pageY: number }>(undefined);
  // `across` and `down` choose what the drag does: x and y move the room, width and height resize
  // it.
  return (room: DashboardRoom, across: keyof RoomBox, down: keyof RoomBox) => ({
    onStartShouldSetResponder: () => true,
    // Refuses to give the touch up, so a parent that asks for it can't cut a drag short.
    onResponderTerminationRequest: () => false,
    onResponderGrant({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) {
      start.current = { room, pageX, pageY };
      select(room.name);
      // On Android this keeps the scroll view around the plan from taking over the drag.
      return true;
    },
    onResponderMove({ nativeEvent }: GestureResponderEvent) {
      if (!start.current) return;
      const { room: from, pageX, pageY } = start.current;
      // Always reckoned from the start, not from the last move. On a plan 320 wide one pixel is
      // about 0.3 percent, which rounding would swallow each time if steps were added up; measured
      // from the start, 8 pixels give 2.5 and y 0 becomes 3. The height is divided by the width as
      // well, because the plan is square.
      const moved = changeDashboardRoom(from, {
        [across]: from[across] + ((nativeEvent.pageX - pageX) * 100) / planWidth,
        [down]: from[down] + ((nativeEvent.pageY - pageY) * 100) / planWidth,
      });
      // Compares with the room as now drawn, not as it was at the start, so dragging back to the
      // start still updates, while moves that round to the same values cause no render.
      if (roomMeasures.some((measure) => moved[measure] !== room[measure])) update(moved);
    },
  });
}

function Plan(props: PlanProps) {
  const { rooms, selected } = props;
  const t = useT();
  const { c } = useTheme();
  // Needed to turn pixels into percent, and to tell whether a room is wide enough for its name.
  const [planWidth, setPlanWidth] = useState(MAX_PLAN_WIDTH);
  const drag = useRoomDrag(props, planWidth);
  // The lower right corner of the selected room, where the resize handle sits.
  const corner = {
    left: `${selected.x + selected.width}%`,
    top: `${selected.y + selected.height}%`,
  } as const;
  // The width is kept at 1 or more because drags divide by it. The handle is laid over the rooms,
  // so a touch on the corner resizes the selected room instead of moving one.
  return (
    <View
      style={[styles.plan, { backgroundColor: c.inset }]}
      onLayout={({ nativeEvent }) => setPlanWidth(Math.max(1, nativeEvent.layout.width))}
    >
      {rooms.map((room) => (
        <View
          key={room.name}
          {...drag(room, 'x', 'y')}
          style={[
            styles.room,
            gestureSurface,
            {
              left: `${room.x}%`,
              top: `${room.y}%`,
              width: `${room.width}%`,
              height: `${room.height}%`,
            },
            { backgroundColor: c['accent-soft'], borderColor: c.accent },
            room === selected && styles.selected,
          ]}
        >
          {(room.width * planWidth) / 100 >= MIN_NAME_WIDTH && (
            <AppText size="caption" cap="chrome" numberOfLines={1}>
              {room.name}
            </AppText>
          )}
        </View>
      ))}
      <View
        accessible
        role="img"
        aria-label={t('shared.modules.layoutResize')}
        {...drag(selected, 'width', 'height')}
        style={[styles.handleArea, gestureSurface, corner]}
      >
        <View style={[styles.handle, { backgroundColor: c.accent, borderColor: c.surface }]} />
      </View>
    </View>
  );
}

/**
 * The plan's `aspectRatio` of 1 is what lets drags use one length for both directions. The
 * negative margins pull the handle's area back over the room until it reaches only
 * `HANDLE_OVERHANG` past the corner. The `zIndex` values put the selected room above its
 * neighbours and the handle above both.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  plan: {
    width: '100%',
    maxWidth: MAX_PLAN_WIDTH,
    aspectRatio: 1,
    alignSelf: 'center',
    borderRadius: radius.sm,
  },
  room: {
    position: 'absolute',
    paddingHorizontal: space.xxs,
    borderWidth: 1,
    borderRadius: radius.xs,
    overflow: 'hidden',
  },
  selected: { borderWidth: 2, zIndex: 1 },
  handleArea: {
    position: 'absolute',
    zIndex: 2,
    width: TOUCH,
    height: TOUCH,
    marginLeft: HANDLE_OVERHANG - TOUCH,
    marginTop: HANDLE_OVERHANG - TOUCH,
    alignItems: 'center',
    justifyContent: 'center',
  },
  handle: { width: HANDLE_SIZE, height: HANDLE_SIZE, borderWidth: 2, borderRadius: radius.xs },
});
