/**
 * The windows of modals, and the keyboard. Android opens it only for a field in a window that can
 * take the focus, which a modal's window does a moment after it was shown.
 */
import { standIn } from '../harness/standIn';
import { isModal, namesOf, type View } from '../harness/view';

const FOCUSABLE_AFTER_MS = 50;

export const keyboard = standIn({
  /** The name of the field that the keyboard was opened for. */
  state: () => ({ openFor: undefined as string | undefined }),
  install(host, state) {
    const focusableModals = new Set<number>();
    const fields = new Map<number, View>();

    function focus(field: View) {
      field.dispatch('topFocus');
      const modal = field.ancestors.find(isModal);
      if (!modal || focusableModals.has(modal.tag)) [state.openFor] = namesOf(field);
    }
    return {
      views: {
        RCTModalHostView: {
          onMount(modal) {
            modal.dispatch('topShow');
            host.later(() => focusableModals.add(modal.tag), FOCUSABLE_AFTER_MS);
          },
        },
        AndroidTextInput: {
          onMount(field) {
            fields.set(field.tag, field);
            if (field.props.autoFocus) focus(field);
          },
          onCommand({ tag }, command) {
            const field = fields.get(tag);
            if (command === 'focus' && field) focus(field);
            if (command !== 'blur') return;
            field?.dispatch('topBlur');
            state.openFor = undefined;
          },
        },
      },
    };
  },
});
