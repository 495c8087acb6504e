/** A layer over the whole window. On the phone it is the system's own dialog window. */
export { Modal as WindowModal } from 'react-native';
