export * from '../programs/placement';
