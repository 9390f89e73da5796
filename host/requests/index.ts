export { IpcHandler } from './ipc-handler';
