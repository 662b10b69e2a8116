export * from '../programs/roles';
