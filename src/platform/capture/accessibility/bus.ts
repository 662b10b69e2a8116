export * from '../programs/bus';
