/** What is loaded with the first call: the running call with its libraries, and what draws it. */
export { startRunningCall } from './running/runningCall';
export { CallBar } from './screen/CallBar';
export { CallScreen } from './screen/CallScreen';
