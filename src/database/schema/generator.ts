import { ColumnTypes, SystemColumnName } from "#core/vocabulary/enums";
import { systemModels } from "#data/models/systemModels";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { encodeName } from "../sql/names";
import { type CascadeConfig, ddlEngine } from "./ddlEngine";
import { type Difference, MetadataDifferencePackage } from "./difference";
import type { MetadataManager } from "./metadataManager";
import type { ModelColumnMetadata, ModelMetadata } from "./modelMetadata";

type Models = ReadonlyMap<string, ModelMetadata>;

/** Writes the statements that bring the local database from one revision's models to the next one's. */
class MetadataToSqlGenerator extends Base {
  sqls: string[] = [];

  /** Without a newer revision the one given is built from nothing. */
  generate(older: MetadataManager, newer?: MetadataManager): string[] {
    this.sqls = [];
    const difference: Difference = MetadataDifferencePackage.create(older, newer);
    const models = (newer ?? older).getMetadataForAllModels();
    this.addSqlsForNewModels(difference.newModelsMetadata);
    this.addSqlsForNewColumns(difference.newColumnsMetadata, models);
    this.addSqlsForCascadeDeleteTriggers(models, older.getMetadataForAllModels());
    return this.sqls;
  }

  addSqlsForNewModels(models: readonly ModelMetadata[]): void {
    for (const model of models) {
      if (model.isVirtual) continue;
      this.sqls.push(ddlEngine.generateDropTableSQL(model, true), ddlEngine.generateCreateTableSQL(model, false));
      this.addSqlsForIndexes(model);
    }
  }

  addSqlsForIndexes(model: ModelMetadata): void {
    for (const column of model.columns) {
      if (!column.isIndexed && !this.isPrimaryDisplayColumn(model, column)) continue;
      const indexName = `QV${model.name}${column.name}`;
      this.sqls.push(ddlEngine.generateCreateIndexSQL(indexName, model.name, column, true));
    }
  }

  addSqlsForNewColumns(newColumns: Difference["newColumnsMetadata"], models: Models): void {
    for (const [modelName, columns] of newColumns ?? []) {
      if (models.get(modelName)?.isVirtual) continue;
      for (const column of columns) {
        this.sqls.push(ddlEngine.generateAddColumnSQL(modelName, column));
        // Lists show the records for which this is false: rows that were there before would disappear from them.
        if (column.name === SystemColumnName.RecordInactive) {
          this.sqls.push(`UPDATE ${encodeName(modelName)} SET ${encodeName(column.name)} = 0`);
        }
      }
    }
  }

  /** Triggers are made anew each time; a model that lost its last cascading child loses its trigger. */
  addSqlsForCascadeDeleteTriggers(models: Models, olderModels: Models = models): void {
    const parents = this.prepareCascadeTriggerConfigs(models);
    for (const name of this.prepareCascadeTriggerConfigs(olderModels).keys()) {
      if (!parents.has(name)) this.sqls.push(ddlEngine.generateDropTriggerForCascadeDeleteSQL(name, true));
    }
    for (const [name, children] of parents) {
      this.sqls.push(
        ddlEngine.generateDropTriggerForCascadeDeleteSQL(name, true),
        ddlEngine.generateCreateTriggerForCascadeDeleteSQL(name, children, false),
      );
    }
  }

  /** The cascading children of each parent, in the order in which they are met. */
  prepareCascadeTriggerConfigs(models: Models): Map<string, CascadeConfig[]> {
    const parents = new Map<string, CascadeConfig[]>();
    for (const [name, model] of models) {
      if (model.isVirtual) continue;
      for (const column of this.getCascadeColumns(model)) {
        const parent = column.referenceSchemaName;
        if (!parent || !hasTable(parent, models)) continue;
        const children = parents.get(parent) ?? [];
        children.push({ refColumn: column.referenceColumnName, model: name, column: column.name });
        parents.set(parent, children);
      }
    }
    return parents;
  }

  getCascadeColumns(model: ModelMetadata): ModelColumnMetadata[] {
    return model.columns.filter((column) => column.type === ColumnTypes.lookup && column.cascade);
  }

  isPrimaryDisplayColumn(model: ModelMetadata, column: ModelColumnMetadata): boolean {
    return column.name === model.primaryDisplayColumnName;
  }
}

/** Lookups also refer to virtual models, and to those that the server keeps to itself: a trigger on these would fail. */
function hasTable(name: string, models: Models): boolean {
  const model = models.get(name);
  return model ? !model.isVirtual : Object.hasOwn(systemModels, name);
}

export const metadataToSqlGenerator = singleton(MetadataToSqlGenerator, "Quovane.Metadata.MetadataToSqlGenerator");
