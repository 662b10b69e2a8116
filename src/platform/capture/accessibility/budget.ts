export * from '../programs/budget';
