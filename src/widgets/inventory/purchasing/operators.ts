import { useEffect, useState } from 'react';
import { integer, text } from '../../../models/read-json';
import { AuthService } from '../../../services/session/auth-service';
import { debugLog } from '../../../utils/debug-logger';
import { errorText } from '../../../utils/error-text';
import { objectOf, objectsOf } from '../../../utils/json';
import { shared } from '../../../utils/registry';

/** Whoever takes goods in. */
export interface Operator {
  id: number;
  name: string;
}

/** The merchant's staff; nobody until the server has told. */
export function useOperators(): readonly Operator[] {
  const [operators, setOperators] = useState<readonly Operator[]>([]);
  useEffect(() => {
    readOperators().then(setOperators, (error: unknown) => debugLog(`加载员工列表失败: ${errorText(error)}`));
  }, []);
  return operators;
}

async function readOperators(): Promise<Operator[]> {
  const { data } = await shared(AuthService).getEmployees();
  return objectsOf(objectOf(data)?.employees ?? data).flatMap(({ id, name, employee_name }) => (integer(id) === null ? [] : [{ id: integer(id)!, name: text(name ?? employee_name) || '-' }]));
}

/** Who works at this till, else the first. */
export const usualOperator = (operators: readonly Operator[]): Operator | null => operators.find(({ id }) => id === integer(shared(AuthService).currentEmployeeId)) ?? operators[0] ?? null;
