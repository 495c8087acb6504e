/** The phone reports every move of a row, so its list keeps track of the rows' places by itself. */
import type { FlatListProps } from 'react-native';
import type { MessageId } from '#/base/ids';
import type { BubbleRow } from '#/model/messages/messageRows';

export const useRowLayout = (_onMeasured: (messageId: MessageId) => void) =>
  ({}) as Pick<FlatListProps<BubbleRow>, 'getItemLayout' | 'CellRendererComponent'>;
