/*
 * Gives each geometric relation the two constants that tell it apart at run time: its type object
 * and its `QEB2DCstType`. The classes add no state, and their constructors come from the bases for
 * two or three elements. Both answers of a class must name the same relation, since callers select
 * constraints by either one.
 */
#include "solver/geometric_relations.h"

const QEBQZType &QEBQZCoincident::Type() const { return QEBQZCoincident_Type; }
QEB2DCstType QEBQZCoincident::GetCstType() const { return QEB2DCstType::Coincidence; }

const QEBQZType &QEBQZConcentric::Type() const { return QEBQZConcentric_Type; }
QEB2DCstType QEBQZConcentric::GetCstType() const { return QEB2DCstType::Concentricity; }

const QEBQZType &QEBQZParallel::Type() const { return QEBQZParallel_Type; }
QEB2DCstType QEBQZParallel::GetCstType() const { return QEB2DCstType::Parallelism; }

const QEBQZType &QEBQZPerpendicular::Type() const { return QEBQZPerpendicular_Type; }
QEB2DCstType QEBQZPerpendicular::GetCstType() const { return QEB2DCstType::Perpendicularity; }

const QEBQZType &QEBQZTangent::Type() const { return QEBQZTangent_Type; }
QEB2DCstType QEBQZTangent::GetCstType() const { return QEB2DCstType::Tangency; }

// This relation and the next join three elements; searches that read only the first two do not see
// the third.
const QEBQZType &QEBQZSymmetry::Type() const { return QEBQZSymmetry_Type; }
QEB2DCstType QEBQZSymmetry::GetCstType() const { return QEB2DCstType::Symmetry; }

const QEBQZType &QEBQZEquidistantPoint::Type() const { return QEBQZEquidistantPoint_Type; }
QEB2DCstType QEBQZEquidistantPoint::GetCstType() const { return QEB2DCstType::EquidistantPoint; }
