export * from '../programs/grid';
